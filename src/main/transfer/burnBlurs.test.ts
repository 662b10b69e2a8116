import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { testFolder } from '../db/testLibrary';
import { burnBlurs } from './burnBlurs';

test.each([
  ['jpeg', { width: 20, height: 60 }, { x: 0, y: 40 }],
  // Pages ignore the camera's note of the way up in WebP.
  ['webp', { width: 60, height: 20 }, { x: 40, y: 0 }],
] as const)('a lying photo in %s is covered where pages show the text', async (format, size, place) => {
  const folder = testFolder();
  const [photo, burned] = [join(folder, 'photo'), join(folder, 'burned.png')];
  const square = { create: { width: 20, height: 20, channels: 3, background: '#000' } } as const;
  await sharp({ create: { width: 60, height: 20, channels: 3, background: '#fff' } })
    .composite([{ input: square, left: 40, top: 0 }])
    .toFormat(format)
    .withMetadata({ orientation: 6 })
    .toFile(photo);
  const cover = { kind: 'blur', id: 'a', mode: 'solid', reason: 'manual', width: 20, height: 20 } as const;
  await burnBlurs(photo, [{ ...cover, ...place }], burned);
  expect(await sharp(burned).metadata()).toMatchObject(size);
  const { channels } = await sharp(burned).removeAlpha().stats();
  expect(channels[0]!.min).toBeGreaterThan(60);
});
