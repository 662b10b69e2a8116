import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, expect, test } from 'vitest';
import { readablePicture } from './readablePicture';

const folder = mkdtempSync(join(tmpdir(), 'photo-'));
afterAll(() => rmSync(folder, { recursive: true }));

test.each([
  ['jpeg', { width: 20, height: 60 }],
  ['webp', { width: 60, height: 20 }],
] as const)('a photo in %s is read the way up that pages show it', async (format, size) => {
  const photo = join(folder, 'photo');
  const lying = sharp({ create: { width: 60, height: 20, channels: 3, background: '#fff' } });
  await lying.toFormat(format).withMetadata({ orientation: 6 }).toFile(photo);
  await expect(readablePicture(photo)).resolves.toMatchObject(size);
});

test('on a dense screen large letters are no grid lines', async () => {
  const screen = join(folder, 'screen.png');
  const stroke = (height: number) =>
    ({ create: { width: 8, height, channels: 3, background: '#000' } }) as const;
  await sharp({ create: { width: 2560, height: 1800, channels: 3, background: '#fff' } })
    .composite([
      { input: stroke(60), left: 100, top: 100 },
      { input: stroke(600), left: 300, top: 100 },
    ])
    .png()
    .toFile(screen);
  const { png } = await (await readablePicture(screen)).enlarged('smooth');
  const pixels = await sharp(png).extractChannel(0).raw().toBuffer();
  expect([104, 304].map((x) => pixels[130 * 2560 + x])).toEqual([0, 255]);
});

/** Grain on grey, and a white window with a black stroke in front of it. */
async function photograph(window: number): Promise<string> {
  const file = join(folder, `${window}.png`);
  const noise = { type: 'gaussian', mean: 128, sigma: 30 } as const;
  const white = { create: { width: window, height: window, channels: 3, background: '#fff' } } as const;
  const stroke = { create: { width: 3, height: 12, channels: 3, background: '#000' } } as const;
  await sharp({ create: { width: 1920, height: 1200, channels: 3, noise } as never })
    .composite([
      { input: white, left: 400, top: 200 },
      { input: stroke, left: 700, top: 500 },
    ])
    .png()
    .toFile(file);
  return file;
}

test('of a photograph behind a window nothing is left, and what the window shows is', async () => {
  const { png, scale } = await (await readablePicture(await photograph(800))).enlarged('plain');
  const { data, info } = await sharp(png).extractChannel(0).raw().toBuffer({ resolveWithObject: true });
  const at = (x: number, y: number) => data[scale * y * info.width + scale * x];
  expect([at(701, 505), at(100, 100), at(1500, 900)]).toEqual([0, 255, 255]);
});

test('a photograph is made small enough to be read in seconds', async () => {
  const { png, scale } = await (await readablePicture(await photograph(12))).enlarged('smooth');
  const { width, height } = await sharp(png).metadata();
  expect(width * height).toBeLessThanOrEqual(1_510_000);
  expect(width / scale).toBeCloseTo(1920, -1);
});
