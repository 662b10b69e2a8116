import type { HookClick } from '@shared/recordedClicks';
import { expect, test, vi } from 'vitest';
import { type ClickFrame, ClickRecorder } from './clickRecorder';

const SCREEN: ClickFrame = { kind: 'screen', rect: { x: 1000, y: 0, width: 2000, height: 1000 } };

function recording(frame: ClickFrame = SCREEN) {
  let report: (click: HookClick) => void;
  const stop = vi.fn(async () => {});
  const log = new ClickRecorder(
    {
      start: async (onClick) => {
        report = onClick;
      },
      stop,
    },
    () => 0,
  );
  log.begin(frame);
  const click = (more: Partial<HookClick>) =>
    report({
      timestamp: 1,
      x: 1500,
      y: 500,
      button: 'left',
      element: null,
      window: null,
      url: null,
      ...more,
    });
  return { log, click, stop };
}

test.each([
  { resumed: true, duration: 8, times: [3, 5] },
  { resumed: false, duration: 4, times: [3] },
])('pauses are left out of the video (resumed: $resumed)', ({ resumed, duration, times }) => {
  const { log, click, stop } = recording();
  log.mark('start', 1000);
  log.mark('pause', 5000);
  log.mark('pause', 5500);
  if (resumed) log.mark('resume', 7000);
  for (const timestamp of [8000, 4000, 6000, 999, Number.NaN]) click({ timestamp });
  log.mark('stop', 11_000);
  log.halt();
  expect(log.result()).toMatchObject({ duration, clicks: times.map((t) => ({ t })) });
  expect(stop).toHaveBeenCalledOnce();
  log.forget();
  expect(log.result()).toBeNull();
});

test('a click is measured in the frame, its control clipped and its texts cleaned', () => {
  const { log, click } = recording();
  const bounds = { x: 900, y: 0, width: 600, height: 500 };
  const button = { controlType: 'Button', isInPage: false };
  const element = { ...button, label: ' Save\n as ', name: 'save', processName: '', bounds };
  click({ element, window: { handle: 1, title: 'x'.repeat(250), processName: 'editor', bounds } });
  click({ x: 3000 });
  expect(log.result()?.clicks).toEqual([
    {
      t: 0.001,
      fx: 0.25,
      fy: 0.5,
      button: 'left',
      app: 'editor',
      window: 'x'.repeat(200),
      element: { ...button, name: 'Save as', bounds: { fx: 0, fy: 0, fw: 0.25, fh: 0.5 } },
    },
  ]);
});

test('a recorded window is followed when it moves, and other windows do not count', () => {
  const { log, click } = recording({ kind: 'window', handle: 7 });
  for (const [handle, x] of [
    [7, 1000],
    [8, 1000],
    [7, 1400],
  ] as const)
    click({ window: { handle, title: '', processName: '', bounds: { x, y: 0, width: 1000, height: 1000 } } });
  click({});
  expect(log.result()?.clicks.map(({ fx }) => fx)).toEqual([0.5, 0.1]);
});
