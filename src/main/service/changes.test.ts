import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { changeNotifier } from './changes';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('each change is announced, and one propagation follows the last of them', () => {
  const announce = vi.fn();
  const propagate = vi.fn(() => 0);
  const notify = changeNotifier(announce, propagate);
  for (let count = 0; count < 10; count++) {
    expect(notify(count)).toBe(count);
    vi.advanceTimersByTime(60);
  }
  expect(announce).toHaveBeenCalledTimes(10);
  vi.advanceTimersByTime(10_000);
  expect(propagate).toHaveBeenCalledTimes(1);
  expect(announce).toHaveBeenCalledTimes(10);
});

test('what the last run left out of date is propagated soon after the start', () => {
  const propagate = vi.fn(() => 0);
  changeNotifier(() => {}, propagate);
  vi.runAllTimers();
  expect(propagate).toHaveBeenCalledTimes(1);
});

test('copies that were brought up to date are announced too, and a failure changes nothing', () => {
  const announce = vi.fn();
  const propagate = vi
    .fn()
    .mockReturnValueOnce(2)
    .mockImplementationOnce(() => {
      throw new Error('locked');
    });
  const notify = changeNotifier(announce, propagate);
  notify(null);
  vi.runAllTimers();
  expect(announce).toHaveBeenCalledTimes(2);
  notify(null);
  vi.runAllTimers();
  expect(announce).toHaveBeenCalledTimes(3);
  expect(propagate).toHaveBeenCalledTimes(2);
});
