import type { Size } from './geometry';

export type ImageType = 'png' | 'jpg' | 'gif' | 'webp';

interface ImageInfo extends Size {
  type: ImageType;
}

const MAX_IMAGE_SIDE = 16_384;
const MAX_IMAGE_PIXELS = 100_000_000;

/** Whether decoding a picture of this size is safe for the memory. */
export function reasonableSize({ width, height }: Size): boolean {
  const sideFits = (side: number) => side >= 1 && side <= MAX_IMAGE_SIDE;
  return sideFits(width) && sideFits(height) && width * height <= MAX_IMAGE_PIXELS;
}

/** What a picture's header declares, without decoding the picture; null when no header can be read. */
export function imageInfo(bytes: Uint8Array): ImageInfo | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  for (const [type, read] of readers) {
    const size = read(view);
    if (size) return { type, ...size };
  }
  return null;
}

/** The same for a picture that the library takes; null for any other. */
export function usableImage(bytes: Uint8Array): ImageInfo | null {
  const info = imageInfo(bytes);
  return info && reasonableSize(info) ? info : null;
}

type SizeReader = (view: DataView) => Size | null;

const readers: [ImageType, SizeReader][] = [
  ['png', pngSize],
  ['jpg', jpegSize],
  ['gif', gifSize],
  ['webp', webpSize],
];

function pngSize(view: DataView): Size | null {
  if (view.byteLength < 24 || !hasText(view, 0, '\x89PNG') || !hasText(view, 12, 'IHDR')) return null;
  return { width: view.getUint32(16), height: view.getUint32(20) };
}

/** Walks the segments up to the first frame header. */
function jpegSize(view: DataView): Size | null {
  if (view.byteLength < 4 || !hasText(view, 0, '\xff\xd8\xff')) return null;
  let at = 2;
  while (at + 10 <= view.byteLength) {
    if (view.getUint8(at) !== 0xff) return null;
    const marker = view.getUint8(at + 1);
    if (isFrameHeader(marker)) return { width: view.getUint16(at + 7), height: view.getUint16(at + 5) };
    if (marker === 0xff) at += 1;
    else if (marker === 0x01 || (marker >= 0xd0 && marker <= 0xd8)) at += 2;
    else {
      const length = view.getUint16(at + 2);
      if (length < 2) return null;
      at += 2 + length;
    }
  }
  return null;
}

function isFrameHeader(marker: number): boolean {
  return marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
}

function gifSize(view: DataView): Size | null {
  if (view.byteLength < 10 || !hasText(view, 0, 'GIF8')) return null;
  return { width: view.getUint16(6, true), height: view.getUint16(8, true) };
}

function webpSize(view: DataView): Size | null {
  if (view.byteLength < 30 || !hasText(view, 0, 'RIFF') || !hasText(view, 8, 'WEBP')) return null;
  if (hasText(view, 12, 'VP8 ')) {
    if (!hasText(view, 23, '\x9d\x01\x2a')) return null;
    return { width: view.getUint16(26, true) & 0x3fff, height: view.getUint16(28, true) & 0x3fff };
  }
  if (hasText(view, 12, 'VP8L')) {
    if (view.getUint8(20) !== 0x2f) return null;
    const bits = view.getUint32(21, true);
    return { width: (bits & 0x3fff) + 1, height: ((bits >> 14) & 0x3fff) + 1 };
  }
  if (hasText(view, 12, 'VP8X')) {
    const uint24 = (at: number) => view.getUint16(at, true) + view.getUint8(at + 2) * 0x10000;
    return { width: uint24(24) + 1, height: uint24(27) + 1 };
  }
  return null;
}

/** Each character stands for one byte. */
function hasText(view: DataView, at: number, text: string): boolean {
  for (let i = 0; i < text.length; i++) {
    if (view.getUint8(at + i) !== text.charCodeAt(i)) return false;
  }
  return true;
}
