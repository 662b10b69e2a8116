import { expect, test } from 'vitest';
import { defaultExportOptions } from '../options';
import { planScenes, sceneAt, totalDuration } from './scenes';

const image = { name: 'a.png', width: 1920, height: 1080 };
const steps = [
  { id: 'click', image, hotspot: { x: 0.1, y: 0.1, width: 0.05, height: 0.05 } },
  { id: 'pasted', image, hotspot: null },
  { id: 'text', image: null, hotspot: null },
];
const { video } = defaultExportOptions;
const near = (values: number[]) => values.map((value) => expect.closeTo(value));

test.each([
  [{}, [3, 5.06, 4, 3.5, 2.5]],
  [{ secondsPerStep: 2, zoom: false }, [3, 2, 2, 2.5, 2.5]],
  [{ zoomSeconds: 5 }, [3, 7.65, 4, 3.5, 2.5]],
])('scene lengths with %o', (changes, lengths) => {
  const scenes = planScenes({ steps }, { ...video, ...changes }, new Map());
  expect(scenes.map(({ duration }) => duration)).toEqual(near(lengths));
});

test('a scene grows to hold its voice clip', () => {
  expect(planScenes({ steps }, video, new Map([['click', 6]]), 3).slice(0, 2)).toMatchObject([
    { duration: expect.closeTo(4.3), voiceAt: 0.5 },
    { duration: expect.closeTo(7.4), voiceAt: expect.closeTo(4.8) },
  ]);
});

test('the next scene fades in at the end of each but the last', () => {
  const scenes = planScenes({ steps }, video, new Map());
  expect(sceneAt(scenes, 2.5).next).toBeUndefined();
  expect(sceneAt(scenes, 2.8).next).toEqual({ scene: scenes[1], opacity: expect.closeTo(0.5) });
  expect(sceneAt(scenes, totalDuration(scenes))).toEqual({ scene: scenes[4], local: expect.closeTo(2.5) });
});
