import { expect, test, vi } from 'vitest';
import { TrayCapture } from './trayCapture';

test('a request waits for the page to listen and then arrives once', () => {
  const send = vi.fn();
  const capture = new TrayCapture(send);
  capture.request();
  capture.request();
  expect(send).not.toHaveBeenCalled();
  capture.pageArrived();
  capture.pageArrived();
  expect(send).toHaveBeenCalledTimes(1);
  capture.request();
  expect(send).toHaveBeenCalledTimes(2);

  capture.pageLeft();
  capture.request();
  expect(send).toHaveBeenCalledTimes(2);
  capture.pageArrived();
  expect(send).toHaveBeenCalledTimes(3);
});
