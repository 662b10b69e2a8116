import { EventEmitter } from 'node:events';
import type { UpdateState } from '@shared/updates';
import { afterEach, expect, it, vi } from 'vitest';
import { type UpdateClient, type UpdateNotices, UpdateService, type UpdateServiceOptions } from '.';

/** An update client whose check finds what `found` tells. */
class Client implements UpdateClient {
  private readonly notices = new EventEmitter();
  downloadAutomatically = false;
  installOnQuit = false;
  checks = 0;
  installed = false;
  found = () => this.emit('none');

  async check() {
    this.checks++;
    this.found();
  }
  quitAndInstall() {
    this.installed = true;
  }
  on<N extends keyof UpdateNotices>(notice: N, listener: (...facts: UpdateNotices[N]) => void) {
    this.notices.on(notice, listener as (...facts: unknown[]) => void);
  }
  emit<N extends keyof UpdateNotices>(notice: N, ...facts: UpdateNotices[N]) {
    this.notices.emit(notice, ...facts);
  }
}

function service(options: Partial<UpdateServiceOptions> = {}) {
  const client = new Client();
  const seen: UpdateState[] = [];
  const updates = new UpdateService({
    managed: false,
    client,
    version: '1.0.0',
    automatic: () => true,
    onState: (state) => seen.push(state),
    ...options,
  });
  return { client, updates, seen };
}

afterEach(() => vi.useRealTimers());

it('follows a new version from the check to its installation', async () => {
  const { client, updates, seen } = service();
  expect(updates.get()).toEqual({ status: 'idle', version: '1.0.0' });
  client.found = () => {
    client.emit('available', '1.1.0');
    client.emit('progress', 37.6);
  };
  expect(await updates.check()).toMatchObject({ status: 'downloading', available: '1.1.0', percent: 38 });
  updates.install();
  await updates.check();
  expect([client.checks, client.installed]).toEqual([1, false]);

  client.emit('downloaded');
  expect(updates.get()).toMatchObject({ status: 'ready', available: '1.1.0' });
  updates.install();
  expect(client.installed).toBe(true);
  expect(seen.map((state) => state.status)).toEqual(['checking', 'downloading', 'downloading', 'ready']);
});

it.each([
  ['connect ETIMEDOUT 10.0.0.1', 'Couldn’t reach the update server. Check your connection.'],
  ['HTTP 404', 'No release was found at the update location.'],
  [`${'x'.repeat(300)}\nstack`, 'x'.repeat(200)],
])('words the failure %j, and can check again', async (failure, message) => {
  const { client, updates } = service();
  client.found = () => {
    throw new Error(failure);
  };
  expect(await updates.check()).toMatchObject({ status: 'error', message });
  client.found = () => client.emit('none');
  const state = await updates.check();
  expect([state.status, state.message]).toEqual(['current', undefined]);
});

it.each([
  ['managed', { managed: true }],
  ['unsupported', { client: null }],
])('does nothing while updates are %s', async (status, options) => {
  const { client, updates } = service(options);
  client.emit('available', '9.9.9');
  expect(await updates.check()).toEqual({ status, version: '1.0.0' });
  expect(client.checks).toBe(0);
});

it('checks in the background as long as the person wants it', () => {
  vi.useFakeTimers();
  let wanted = true;
  const { client, updates } = service({ automatic: () => wanted });
  updates.start();
  vi.advanceTimersToNextTimer().advanceTimersToNextTimer();
  expect(client.checks).toBe(2);
  wanted = false;
  vi.advanceTimersToNextTimer();
  expect(client.checks).toBe(2);
  updates.stop();
  expect(vi.getTimerCount()).toBe(0);
});
