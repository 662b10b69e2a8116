import { expect, test } from 'vitest';
import type { Annotation } from '.';
import { DEFAULTS } from './drawingDefaults';
import { turnAnnotation, turnPoint, turnStep } from './imageTransform';

const size = { width: 1920, height: 1080 };
const { style, textStyle } = DEFAULTS;

test.each([
  ['rotate-right', 1030, 100],
  ['rotate-left', 50, 1820],
  ['flip-horizontal', 1820, 50],
  ['flip-vertical', 100, 1030],
] as const)('%s takes a point along', (turn, x, y) => {
  expect(turnPoint(turn, { x: 100, y: 50 }, size)).toEqual({ x, y });
});

test('the crop and the clicked control turn as boxes', () => {
  const box = { x: 100, y: 200, width: 300, height: 400 };
  const turned = { x: 480, y: 100, width: 400, height: 300 };
  const step = {
    annotations: [],
    crop: box,
    click: null,
    capture: { app: 'Mail', element: { bounds: box } },
  };
  expect(turnStep('rotate-right', step, size)).toEqual({
    ...step,
    crop: turned,
    capture: { app: 'Mail', element: { bounds: turned } },
  });
});

test('text stays upright and on the picture', () => {
  const text: Annotation = {
    kind: 'text',
    id: 't',
    x: 0,
    y: 0,
    width: 400,
    height: 100,
    text: 'Hi',
    textStyle,
  };
  expect(turnAnnotation('rotate-right', text, size)).toEqual({ ...text, x: 680, y: 150 });
});

test('a lens turns with its source', () => {
  const lens: Annotation = {
    kind: 'magnify',
    id: 'm',
    x: 444,
    y: 320,
    width: 640,
    height: 80,
    source: { x: 100, y: 340, width: 320, height: 40 },
    border: '#ef4444',
  };
  expect(turnAnnotation('rotate-right', lens, size)).toEqual({
    ...lens,
    x: 680,
    y: 444,
    width: 80,
    height: 640,
    source: { x: 700, y: 100, width: 40, height: 320 },
  });
});

test('a mirrored arrow bends the other way', () => {
  const arrow: Annotation = {
    kind: 'arrow',
    id: 'a',
    x1: 0,
    y1: 0,
    x2: 20,
    y2: 10,
    heads: 'end',
    variant: 'curved',
    bend: 0.25,
    style,
  };
  expect(turnAnnotation('flip-horizontal', arrow, size)).toMatchObject({ x1: 1920, x2: 1900, bend: -0.25 });
  expect(turnAnnotation('rotate-left', arrow, size)).toMatchObject({ bend: 0.25 });
});
