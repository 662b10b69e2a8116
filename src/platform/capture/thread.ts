import { parentPort } from 'node:worker_threads';
import { DesktopCapture } from './desktopCapture';
import type { Answer, Call, Operations } from './threadProtocol';

/**
 * The capture module runs in a thread of its own: a busy core never delays the picture of a click, and reading
 * pictures and programs never holds up the core.
 */

const port = parentPort!;
const answer = (message: Answer) => port.postMessage(message);

const capture = new DesktopCapture();

const startClickHook: Operations['startClickHook'] = (run, config) =>
  capture.startClickHook((event) => answer({ kind: 'event', run, event }), config);

port.on('message', async ({ id, name, args }: Call) => {
  try {
    const operation = (name === 'startClickHook' ? startClickHook : capture[name]) as (
      ...args: unknown[]
    ) => unknown;
    answer({ kind: 'value', id, value: await operation.apply(capture, args) });
  } catch (error) {
    answer({ kind: 'error', id, message: error instanceof Error ? error.message : String(error) });
  }
});
