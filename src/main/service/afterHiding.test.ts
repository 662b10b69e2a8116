import { expect, test, vi } from 'vitest';
import { afterHiding } from './afterHiding';

test.each([
  [500, 0],
  [3000, 1],
])('a change waits until a text is hidden; after %i ms people were told %i times', async (wait, told) => {
  vi.useFakeTimers();
  const tell = vi.fn();
  const settle = () => new Promise<void>((resolve) => setTimeout(resolve, wait));
  const change = vi.fn(() => 'copied');
  const answer = afterHiding({ settle }, tell)(change);
  await vi.advanceTimersByTimeAsync(wait - 1);
  expect(change).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(5000);
  expect([await answer, tell.mock.calls.length]).toEqual(['copied', told]);
  vi.useRealTimers();
});
