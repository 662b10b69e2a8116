import { expect, test } from 'vitest';
import { defaultExportOptions } from '../options';
import { stepShots } from './shots';

const { gif } = defaultExportOptions;
const picture = { width: 2200, height: 1100 };

test.each([
  [
    { x: 0.98, y: 0, width: 0.02, height: 0.02 },
    { x: 1200, y: 0, width: 1000, height: 625 },
  ],
  [
    { x: 0.25, y: 0.4, width: 0.5, height: 0.2 },
    { x: 220, y: 0, width: 1760, height: 1100 },
  ],
])('the zoom to %o ends inside the picture, in the shape of the GIF', (hotspot, box) => {
  const shots = stepShots(hotspot, picture, 1.6, gif);
  expect(shots.map(({ delay }) => delay)).toEqual([900, 70, 70, 70, 2500]);
  for (const key of ['x', 'y', 'width', 'height'] as const) expect(shots[4]!.part[key]).toBeCloseTo(box[key]);
});
