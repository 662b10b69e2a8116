import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { panelWait } from './panelWait';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a locked screen, which takes the panel’s icons away, does not bring the window up', async () => {
  const now = { isUnseen: true, isLocked: true };
  const show = vi.fn();
  const wait = panelWait({ isUnseen: () => now.isUnseen, isScreenLocked: async () => now.isLocked, show });
  wait();
  await vi.advanceTimersByTimeAsync(3_600_000);
  now.isLocked = false;
  // The panel takes the icons in again just after the screen was unlocked.
  await vi.advanceTimersToNextTimerAsync();
  now.isUnseen = false;
  await vi.runAllTimersAsync();
  expect(show).not.toHaveBeenCalled();

  now.isUnseen = true;
  wait();
  await vi.runAllTimersAsync();
  expect(show).toHaveBeenCalledOnce();
});
