import { testStep } from '@shared/export/testGuide';
import type { Step } from '@shared/records';
import { expect, test, vi } from 'vitest';
import { MissingImageError } from './images';
import { makePictures } from './stepPictures';

const rasterizeStep = vi.hoisted(() => vi.fn());
vi.mock('./rasterizeStep', () => ({ rasterizeStep }));

test('pictures drawn side by side keep their order, and only a few are under way', async () => {
  const steps = Array.from({ length: 20 }, (_, orderIndex) => testStep({ id: `${orderIndex}`, orderIndex }));
  let [busy, peak] = [0, 0];
  rasterizeStep.mockImplementation(async ({ orderIndex }: Step) => {
    peak = Math.max(peak, ++busy);
    await new Promise((resolve) => setTimeout(resolve, 20 - orderIndex));
    busy -= 1;
    if (orderIndex === 1 || orderIndex === 2) throw new MissingImageError();
    return { ext: 'png', width: orderIndex };
  });
  const progress: number[] = [];
  const raster = { format: 'png', quality: 1, maxSide: 0, clickMarkers: true } as const;
  const { files, missing } = await makePictures(steps, { raster, onProgress: (done) => progress.push(done) });

  expect([...files].slice(0, 2)).toMatchObject([
    ['images/01.png', { width: 0 }],
    ['images/04.png', { width: 3 }],
  ]);
  expect(missing.map(({ id }) => id)).toEqual(['1', '2']);
  expect(progress).toEqual([...Array(21).keys()]);
  expect(peak).toBeGreaterThan(1);
  expect(peak).toBeLessThan(10);
});
