import { join } from 'node:path';
import { type HiddenArea, hiddenAreas } from '@shared/annotations/hiddenAreas';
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
  const blur = { ...cover, ...place, mode: 'blur' } as const;
  await burnBlurs(photo, [{ ...cover, ...place }, blur], burned);
  expect(await sharp(burned).metadata()).toMatchObject(size);
  const { channels } = await sharp(burned).removeAlpha().stats();
  expect(channels[0]!.min).toBeGreaterThan(60);
});

test.each(['blur', 'pixelate'] as const)(
  'two halves hide large letters like one whole (%s)',
  async (mode) => {
    const folder = testFolder();
    const picture = join(folder, 'letters.png');
    const strokes = Array.from({ length: 20 }, (_, at) => `<rect x="${at * 20}" width="10" height="100"/>`);
    const letters = `<svg width="400" height="100"><rect width="400" height="100" fill="#fff"/>${strokes.join('')}</svg>`;
    await sharp(Buffer.from(letters)).png().toFile(picture);
    const rows = (y: number, height: number) => ({ x: 0, y, width: 400, height, mode });
    const burn = async (...blurs: HiddenArea[]) => {
      const burned = join(folder, 'burned.png');
      await burnBlurs(picture, blurs, burned);
      const lower = sharp(burned).extract({ left: 0, top: 50, width: 400, height: 50 }).removeAlpha();
      return (await sharp(await lower.toBuffer()).stats()).channels[0]!.stdev;
    };
    const whole = await burn(rows(0, 100));
    expect(await burn(rows(0, 50), rows(48, 52))).toBeCloseTo(whole, 0);
    expect(await burn({ ...rows(0, 50), mode: 'solid' }, rows(50, 50))).toBeCloseTo(whole, 0);
    const cropped = hiddenAreas({ annotations: [], crop: rows(50, 50) });
    expect(await burn(...cropped, rows(50, 50))).toBe(await burn(rows(50, 50)));
  },
);

test('letters of any size are blurred as far as ordinary print', async () => {
  const folder = testFolder();
  const left = async (height: number) => {
    const picture = join(folder, `${height}.png`);
    const wide = 1.2 * height;
    const words = Array.from({ length: 20 }, (_, at) => {
      return `<rect x="${at * wide}" y="${height}" width="${wide / 2}" height="${height}"/>`;
    });
    const size = { width: 20 * wide, height: 3 * height };
    const page = `<svg width="${size.width}" height="${size.height}"><rect width="100%" height="100%" fill="#fff"/>${words.join('')}</svg>`;
    await sharp(Buffer.from(page)).png().toFile(picture);
    const burned = join(folder, 'burned.png');
    await burnBlurs(picture, [{ x: 0, y: height, width: size.width, height }], burned);
    const middle = { left: 4 * height, top: Math.round(1.5 * height), width: 12 * height, height: 1 };
    return (await sharp(await sharp(burned).extract(middle).toBuffer()).stats()).channels[0]!.stdev;
  };
  const ordinary = await left(16);
  for (const height of [24, 50, 100]) expect(await left(height)).toBeLessThan(ordinary + 1);
});

test('a blur over a whole long page is as strong as it has to be', async () => {
  const folder = testFolder();
  const size = { width: 400, height: 5000 };
  const half = { create: { width: 400, height: 2500, channels: 3, background: '#000' } } as const;
  await sharp({ create: { ...size, channels: 3, background: '#fff' } })
    .composite([{ input: half, left: 0, top: 0 }])
    .toFile(join(folder, 'page.png'));
  await burnBlurs(join(folder, 'page.png'), [{ x: 0, y: 0, ...size }], join(folder, 'burned.png'));
  const middle = sharp(join(folder, 'burned.png')).extract({ left: 0, top: 2000, width: 400, height: 1000 });
  const { min, max } = (await sharp(await middle.toBuffer()).stats()).channels[0]!;
  expect(max - min).toBeLessThan(90);
});
