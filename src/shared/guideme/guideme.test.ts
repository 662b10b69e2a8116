import { expect, test } from 'vitest';
import type { Annotation } from '../annotations';
import { imageDifference } from './imageDifference';
import { cardPosition } from './layout';
import { droppedBlurs, refitStep } from './refitStep';
import { refreshFrame } from './refreshFrame';
import { sameSized } from './target';

const rect = (x: number, y: number, width: number, height: number) => ({ x, y, width, height });

test('the control closest to the recorded size wins, the earlier one in a tie', () => {
  const pick = (widths: number[], recorded: number | null) =>
    sameSized(
      widths.map((width) => ({ bounds: rect(0, 0, width, 20) })),
      recorded === null ? null : { width: recorded, height: 20 },
    )[0]?.bounds.width;
  expect(pick([200, 50], 100)).toBe(200);
  expect(pick([50, 200], 100)).toBe(50);
  expect(pick([200, 50, 100], 100)).toBe(100);
  expect(pick([0, 30, 100], null)).toBe(30);
  expect(pick([0], 100)).toBeUndefined();
});

test.each([
  ['in the corner', null, { x: 628, y: 568 }],
  ['below, inside the view', rect(900, 100, 80, 30), { x: 644, y: 146 }],
  ['above', rect(100, 700, 80, 30), { x: 100, y: 484 }],
  ['to the right', rect(100, 0, 80, 790), { x: 196, y: 16 }],
  ['to the left', rect(700, 100, 80, 690), { x: 344, y: 100 }],
  ['over a target that fills the view', rect(0, 0, 1000, 800), { x: 16, y: 16 }],
])('the card stands %s', (_, target, corner) => {
  expect(cardPosition(target, { width: 1000, height: 800 }, { width: 340, height: 200 })).toEqual(corner);
});

test('a new screenshot is framed as the old one, and stays on its monitor and inside its window', () => {
  const monitor = rect(1920, 0, 1920, 1080);
  const old = { width: 800, height: 600, click: { x: 110, y: 60 }, element: rect(100, 50, 80, 30) };
  const at = (x: number, y: number) => ({ click: null, element: rect(x, y, 80, 30) });
  const frame = (now: ReturnType<typeof at>, window: ReturnType<typeof rect> | null = null) =>
    refreshFrame(old, monitor, now, window);
  expect(frame(at(2920, 450))).toEqual(rect(2820, 400, 800, 600));
  expect(frame(at(3320, 450))).toEqual(rect(3040, 400, 800, 600));
  expect(frame(at(1970, 20))).toEqual(rect(1920, 0, 800, 600));
  // The control has another place in the window, which is as wide as before, but lower.
  expect(frame(at(2920, 450), rect(2800, 350, 800, 500))).toEqual(rect(2800, 400, 800, 600));
  expect(frame(at(2920, 450), rect(2840, 410, 900, 640))).toEqual(rect(2840, 410, 800, 600));
  expect(refreshFrame(old, monitor, { click: { x: 2110, y: 160 }, element: null }, null)).toMatchObject({
    x: 2000,
  });
  expect(refreshFrame(old, monitor, { click: null, element: null }, null)).toEqual(monitor);
  expect(refreshFrame({ ...old, width: 1918, height: 1078 }, monitor, at(2920, 450), null)).toEqual(monitor);
  expect(refreshFrame({ ...old, height: 1080 }, monitor, at(2920, 450), null)).toEqual(monitor);
});

test('edits follow the control to the new screenshot', () => {
  const marker = { kind: 'click-marker', size: 20, fill: 'red', stroke: 'red', x: 110, y: 60 } as const;
  const annotations: Annotation[] = [
    { kind: 'blur', id: 'auto', reason: 'email', ...rect(0, 0, 50, 20) },
    { kind: 'blur', id: 'drawn', reason: 'manual', ...rect(0, 30, 50, 20) },
    { ...marker, id: 'outline', shape: 'outline', width: 88, height: 38 },
    { ...marker, id: 'circle', shape: 'circle' },
    { kind: 'magnify', id: 'lens', border: 'red', ...rect(200, 200, 90, 90), source: rect(10, 10, 30, 30) },
  ];
  const capture = { app: 'shop', element: { name: 'Save', bounds: rect(100, 50, 80, 30) } };
  const step = { annotations, crop: rect(700, 0, 100, 100), click: { x: 110, y: 60 }, capture };
  const shot = { width: 800, height: 600, click: { x: 150, y: 70 }, element: rect(120, 55, 100, 30) };
  const unread = { before: { lines: [] }, now: { lines: [] } };
  expect(refitStep(step, shot, unread)).toMatchObject({
    annotations: [
      { id: 'drawn', x: 20, y: 35 },
      { id: 'outline', ...rect(116, 51, 108, 38) },
      { id: 'circle', x: 150, y: 70 },
      { id: 'lens', x: 220, y: 205, source: { x: 30, y: 15 } },
    ],
    crop: rect(720, 5, 80, 100),
    click: shot.click,
    capture: { app: 'shop', element: { name: 'Save', bounds: shot.element } },
    unsure: true,
  });
  expect(droppedBlurs(step, shot, unread)).toMatchObject([{ id: 'auto', x: 20, y: 5 }]);
  // An outline around a control that now fills the picture would point nothing out.
  const wide = refitStep(step, { ...shot, element: rect(20, 55, 700, 30) }, unread);
  expect(wide.annotations[1]).toMatchObject({ id: 'outline', ...rect(106, 51, 88, 38) });
  expect(refitStep({ ...step, crop: rect(773, 0, 27, 100) }, shot, unread).crop).toBeNull();
});

test('without the control, edits follow the words around the place of the action', () => {
  const reading = (x: number) => {
    const labels = ['Name', 'Phone', 'Mail'].map((text, row) => ({
      text,
      ...rect(x, 40 + 40 * row, 60, 20),
    }));
    // The window moved, the desktop's clock did not.
    const words = [...labels, { text: 'Monday', ...rect(700, 580, 60, 20) }];
    return { lines: words.map((word) => ({ text: word.text, words: [word] })) };
  };
  const annotations: Annotation[] = [
    { kind: 'click-marker', id: 'at', shape: 'circle', size: 20, fill: 'red', stroke: 'red', x: 110, y: 90 },
    { kind: 'highlight', id: 'box', color: 'red', ...rect(95, 75, 90, 40) },
  ];
  const capture = { app: 'shop', element: { name: '', bounds: rect(100, 80, 80, 30) } };
  const step = { annotations, crop: rect(0, 0, 200, 200), click: { x: 110, y: 90 }, capture };
  const shot = { width: 800, height: 600, click: null, element: null };
  const readings = { before: reading(20), now: reading(320) };
  const edits = {
    annotations: [
      { id: 'at', x: 410, y: 90 },
      { id: 'box', x: 395, y: 75 },
    ],
    crop: rect(300, 0, 200, 200),
  };
  expect(refitStep(step, shot, readings)).toMatchObject({
    ...edits,
    click: { x: 410, y: 90 },
    capture: { element: { bounds: rect(400, 80, 80, 30) } },
  });
  expect(refitStep({ ...step, click: null, capture: null }, shot, readings)).toMatchObject(edits);
});

test('pictures differ by the share of their pixels that changed', () => {
  const changed = (count: number, by: number) => new Uint8Array(100).fill(by, 0, count);
  expect(imageDifference(changed(0, 0), changed(2, 25))).toBeCloseTo(0.0173, 4);
  expect(imageDifference(changed(0, 0), changed(100, 24))).toBeCloseTo(0.0141, 4);
  expect(imageDifference(changed(0, 0), new Uint8Array(3))).toBe(1);
});
