import { fileURLToPath } from 'node:url';
import { parentPort, Worker, workerData } from 'node:worker_threads';
import type { DesktopCapture } from './desktopCapture';
import { serveCalls, ThreadCalls } from './threadCalls';
import type { HookConfig, HookEvent } from './types';

/**
 * The capture module runs in a thread of its own: a busy core never delays the picture of a click, and reading
 * programs never holds up the core. Taking pictures and recognising their text have threads too, as they would
 * hold up the reading: a program may close its window in answer to the very click.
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

/** What the capture thread's own threads run. */
const helpers = {
  pictures: async () => new (await import('./screen/pictures')).Pictures(),
  recognition: async () => new (await import('./reading/recognition')).Recognition(),
};

type Helper = keyof typeof helpers;

function helper<Name extends Helper>(name: Name, onStart?: () => void) {
  const create = () => new Worker(fileURLToPath(import.meta.url), { workerData: name });
  return new ThreadCalls<Awaited<ReturnType<(typeof helpers)[Name]>>>(create, onStart);
}

const port = parentPort!;

if (workerData) {
  serveCalls(port, await helpers[workerData as Helper]());
} else {
  const { DesktopCapture } = await import('./desktopCapture');
  // A thread that ends while it watches the input takes the whole application with it.
  for (const event of ['uncaughtException', 'unhandledRejection'])
    process.on(event, (error) => console.error('[capture] A task failed', error));
  const pictures = helper('pictures', () => capture.protectAgain());
  const capture: DesktopCapture = new DesktopCapture(pictures, helper('recognition'));
  serveCalls(port, capture, {
    startClickHook: (run: number, config: HookConfig) =>
      capture.startClickHook(
        (event) => port.postMessage({ kind: 'event', run, event } satisfies EventMessage),
        config,
      ),
  });
}
