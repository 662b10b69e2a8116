import { expect, test } from 'vitest';
import { clickStep, frameTimes, stepClicks } from './clickSteps';
import { chunkSamples, isSilent, narrationForSteps, SPEECH_RATE } from './narration';
import { defaultSceneOptions, pickScenes } from './scenes';

test.each([
  ['a still picture', '00000000', [0]],
  ['a change that builds up', '000001233333', [0, 1.75]],
  ['a change that comes too soon', '00111111', [0, 1]],
  ['a change that goes away', '00000100000', [0]],
])('the scenes of %s', (_, frames, times) => {
  const samples = [...frames].map((level, at) => ({
    time: at / 4,
    pixels: Uint8Array.of(Number(level) * 50),
  }));
  expect(pickScenes(samples, defaultSceneOptions)).toEqual(times);
});

test('clicks are merged, and pictured just before they happen', () => {
  const clicks = [1, Number.NaN, 0.05, -1, 0.5, 12].map((t) => ({
    t,
    fx: 0,
    fy: 0,
    button: 'left' as const,
  }));
  expect(frameTimes(stepClicks(clicks), 10)).toEqual([0, 0.88, 9.95]);
});

test('a click and its control are placed in the pixels of the screenshot', () => {
  const frame = { bytes: new Uint8Array(), mime: '', width: 1920, height: 1080 };
  const bounds = { fx: 0.25, fy: 0.5, fw: 0.1, fh: 0.1 };
  const element = { name: 'Save', controlType: 'Button', bounds, isInPage: true };
  expect(clickStep({ fx: 0.5, fy: 0.5, element }, frame, undefined, String)).toMatchObject({
    click: { x: 960, y: 540 },
    capture: { element: { bounds: { x: 480, y: 540, width: 192, height: 108 }, isInPage: true } },
  });
  expect(clickStep({ fx: 0, fy: 0 }, frame, undefined, String)?.capture).toBeNull();
});

test('long sound is cut into chunks, each silent or not', () => {
  const sound = new Float32Array(500 * SPEECH_RATE).fill(0.1, 490 * SPEECH_RATE);
  expect(chunkSamples(sound).map(({ start, samples }) => `${start} ${isSilent(samples)}`)).toEqual([
    '0 true',
    '480 false',
  ]);
});

test('speech goes to the step that it leads up to or just follows', () => {
  const segments = [
    { start: 40, end: 42, text: 'x'.repeat(700) },
    { start: 11, end: 13, text: 'second' },
    { start: 10.5, end: 12, text: ' first ' },
    { start: 0, end: 1, text: 'The' },
    { start: Number.NaN, end: 1, text: 'broken' },
  ];
  expect(narrationForSteps(segments, [10, 20, 25, 30])).toEqual([
    'The first',
    'second',
    '',
    `${'x'.repeat(599)}…`,
  ]);
});
