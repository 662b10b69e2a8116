import sharp from 'sharp';
import { expect, test } from 'vitest';
import { imageSize, logoPicture } from './pictures';
import { PNG } from './testContent';

test.each([
  ['png', 3, {}],
  ['jpeg', 3, { progressive: true }],
  ['gif', 3, {}],
  ['webp', 3, {}],
  ['webp', 3, { lossless: true }],
  ['webp', 4, {}],
] as const)('reads the size of a %s with %i channels, %o', async (format, channels, options) => {
  const create = { width: 300, height: 70, channels, background: '#ff000080' };
  const bytes = await sharp({ create }).toFormat(format, options).toBuffer();
  expect(imageSize(bytes)).toEqual({ width: 300, height: 70 });
});

test('a cut-off header gives a standard size, and an unusable logo none at all', () => {
  expect(imageSize(PNG.subarray(0, 18))).toEqual({ width: 200, height: 80 });
  const unusable = ['data:image/svg+xml;base64,PHN2Zy8+', 'data:image/png;base64,A', 'https://a.test/b.png'];
  expect(unusable.map(logoPicture)).toEqual([null, null, null]);
});
