import { EventEmitter } from 'node:events';
import { beforeEach, expect, test, vi } from 'vitest';
import { installQuitHooks } from './quitting';

const app = vi.hoisted(() => ({ on: vi.fn(), quit: vi.fn() }));
vi.mock('@platform', () => ({ app }));

const events = new EventEmitter();
let finish: () => void;

beforeEach(() => {
  events.removeAllListeners();
  app.on.mockImplementation((name, listener) => events.on(name, listener));
  app.quit.mockReset();
  const settled = new Promise<void>((resolve) => {
    finish = resolve;
  });
  const service = { settle: () => settled, stop: () => {}, shutdown: () => {}, close: () => {} };
  installQuitHooks(
    ...([service, service, service, service] as unknown as Parameters<typeof installQuitHooks>),
  );
});

/** Whether the application may quit now. */
function askToQuit(): boolean {
  const event = { preventDefault: vi.fn() };
  events.emit('before-quit', event);
  return event.preventDefault.mock.calls.length === 0;
}

async function end(): Promise<void> {
  finish();
  await new Promise(setImmediate);
}

test('quitting waits for what must end, unless it is asked for again', async () => {
  expect([askToQuit(), askToQuit()]).toEqual([false, true]);
  await end();
  expect(app.quit).toHaveBeenCalledOnce();
});

test('who starts the application again while it waits to quit goes on working in it', async () => {
  askToQuit();
  events.emit('second-instance');
  await end();
  expect(app.quit).not.toHaveBeenCalled();
  expect(askToQuit()).toBe(false);
});
