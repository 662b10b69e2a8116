import { fileURLToPath } from 'node:url';
import { parentPort, Worker, workerData } from 'node:worker_threads';
import type { DesktopCapture } from './desktopCapture';
import { type Answer, serveCalls, ThreadCalls } from './threadCalls';
import type { HookConfig, HookEvent } from './types';

/**
 * The capture module runs in a thread of its own: a busy core never delays the picture of a click, and reading
 * programs never holds up the core. Pictures have a second one, as they would hold up the reading: a program
 * may close its window in answer to the very click.
 */

/** What the core asks of the capture thread: the operations of its module, with the hook's events as messages. */
export type Operations = Omit<DesktopCapture, 'startClickHook'> & {
  /** `run` comes back with every event of this hook. */
  startClickHook(run: number, config: HookConfig): Promise<void>;
};

export interface EventMessage {
  kind: 'event';
  run: number;
  event: HookEvent;
}

const PICTURES = 'pictures';
const port = parentPort!;

if (workerData === PICTURES) {
  const { Pictures } = await import('./pictures');
  serveCalls(port, new Pictures());
} else {
  const { DesktopCapture } = await import('./desktopCapture');
  const pictures = new Worker(fileURLToPath(import.meta.url), { workerData: PICTURES });
  const calls = new ThreadCalls<import('./pictures').Pictures>(pictures);
  pictures.on('message', (answer: Answer) => calls.hear(answer));
  const capture = new DesktopCapture(calls);
  serveCalls(port, capture, {
    startClickHook: (run: number, config: HookConfig) =>
      capture.startClickHook(
        (event) => port.postMessage({ kind: 'event', run, event } satisfies EventMessage),
        config,
      ),
  });
}
