import { describe, expect, it } from 'vitest';
import { imageInfo, reasonableSize } from './imageInfo';

const bytes = (...parts: (string | number[])[]) =>
  Uint8Array.from(
    parts.flatMap((part) => (typeof part === 'string' ? [...Buffer.from(part, 'latin1')] : part)),
  );
const pad = Array(30).fill(0);

const JPEG_START = [0xff, 0xd8, 0xff, 0xe0, 0, 4, 1, 1];
const FRAME_SIZE = [0, 17, 8, 0, 50, 0, 80, 3, 1, 1];

describe('imageInfo', () => {
  it.each([
    ['PNG', bytes('\x89PNG\r\n\x1a\n\0\0\0\rIHDR', [0, 0, 0, 80, 0, 0, 0, 50]), 'png'],
    ['JPEG', bytes(JPEG_START, [0xff, 0xc0], FRAME_SIZE), 'jpg'],
    [
      'progressive JPEG after fill bytes and tables',
      bytes(JPEG_START, [0xff, 0xff, 0xc4, 0, 2, 0xff, 0xc2], FRAME_SIZE),
      'jpg',
    ],
    ['GIF', bytes('GIF89a', [80, 0, 50, 0]), 'gif'],
    ['lossy WebP', bytes('RIFF....WEBPVP8 .......\x9d\x01\x2a', [80, 0x40, 50, 0x80]), 'webp'],
    ['lossless WebP', bytes('RIFF....WEBPVP8L....\x2f', [79, 0x40, 12, 0], pad), 'webp'],
    ['extended WebP', bytes('RIFF....WEBPVP8X........', [79, 0, 0, 49, 0, 0]), 'webp'],
  ])('reads the size of a %s', (_name, picture, type) => {
    expect(imageInfo(picture)).toEqual({ type, width: 80, height: 50 });
  });

  it.each([
    ['nothing', bytes()],
    ['a PNG cut short', bytes('\x89PNG\r\n\x1a\n\0\0\0\rIHDR')],
    ['a JPEG without a frame', bytes(JPEG_START, pad)],
    ['a JPEG segment without a length', bytes([0xff, 0xd8, 0xff, 0xe0, 0, 0], pad)],
    ['a lossless WebP without its signature', bytes('RIFF....WEBPVP8L....', pad)],
    ['a bitmap', bytes('BM', pad)],
  ])('reads no size from %s', (_name, picture) => {
    expect(imageInfo(picture)).toBeNull();
  });
});

it.each([
  [16_384, 6_103, true],
  [16_384, 6_104, false],
  [16_385, 1, false],
  [0, 10, false],
])('%i × %i is a reasonable size: %s', (width, height, reasonable) => {
  expect(reasonableSize({ width, height })).toBe(reasonable);
});
