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

test.each([
  ['dark', '#444', 8],
  ['pale', '#999', 10],
])('in a grainy photo thin %s strokes are ink and the grain is not', async (_, background, sigma) => {
  const photo = join(folder, `${sigma}.png`);
  const size = { width: 2560, height: 1800, channels: 3 } as const;
  const noise = { type: 'gaussian', mean: 200, sigma } as const;
  const stroke = { create: { width: 1, height: 12, channels: 3, background } } as const;
  const strokes = Array.from({ length: 100 }, (_, at) => 200 + at * 8);
  await sharp({ create: { ...size, noise } as never })
    .composite(strokes.map((left) => ({ input: stroke, left, top: 300 })))
    .png()
    .toFile(photo);
  const { ink } = await readablePicture(photo);
  const isInk = (x: number, y: number) => ink[y * size.width + x]! < 128;
  expect(strokes.filter((x) => isInk(x, 306))).toEqual(strokes);
  const between = strokes.filter((x) => ink[306 * size.width + x + 4] === 255);
  expect(between.length).toBeGreaterThan(strokes.length / 2);
  const dark = ink.reduce((count, grey) => count + Number(grey < 128), 0);
  expect(dark / ink.length).toBeLessThan(0.001);
});
