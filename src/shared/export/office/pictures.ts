import type { Size } from '../../geometry';
import type { Picture, PictureFile } from '../picture';
import { safeImage } from '../safeValues';

/** The logo in a data URI, unless it is damaged or an SVG, which Office shows only with a bitmap beside it. */
export function logoPicture(uri: string): Picture | null {
  const file = dataUriBytes(uri);
  return file && !file.mime.includes('svg') ? { ...file, ...imageSize(file.bytes) } : null;
}

function dataUriBytes(uri: string): PictureFile | null {
  const [, mime, base64] = /^data:(.*?);base64,(.+)$/.exec(safeImage(uri)) ?? [];
  if (!mime || !base64) return null;
  try {
    return { mime, bytes: Uint8Array.from(atob(base64), (sign) => sign.charCodeAt(0)) };
  } catch {
    return null;
  }
}

const UNKNOWN_SIZE: Size = { width: 200, height: 80 };

export function imageSize(bytes: Uint8Array): Size {
  try {
    const [width, height] = headerSize(bytes);
    return width && height ? { width, height } : UNKNOWN_SIZE;
  } catch {
    // The file ends inside its header.
    return UNKNOWN_SIZE;
  }
}

function headerSize(bytes: Uint8Array): number[] {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const has = (at: number, text: string) =>
    String.fromCharCode(...bytes.subarray(at, at + text.length)) === text;
  const bits = (at: number, skip: number, count: number) =>
    (view.getUint32(at, true) >>> skip) & (2 ** count - 1);

  if (has(1, 'PNG')) return [view.getUint32(16), view.getUint32(20)];
  if (has(0, '\xff\xd8')) return jpegSize(view);
  if (has(0, 'GIF')) return [bits(6, 0, 16), bits(6, 16, 16)];
  if (has(8, 'WEBPVP8 ')) return [bits(26, 0, 14), bits(26, 16, 14)];
  if (has(8, 'WEBPVP8L')) return [bits(21, 0, 14) + 1, bits(21, 14, 14) + 1];
  if (has(8, 'WEBPVP8X')) return [bits(24, 0, 24) + 1, bits(26, 8, 24) + 1];
  return [];
}

/** Walks the segments up to the start of the frame. */
function jpegSize(view: DataView): number[] {
  for (let at = 2; view.getUint8(at) === 0xff; at += 2 + view.getUint16(at + 2)) {
    const marker = view.getUint8(at + 1);
    if (marker >> 4 === 0xc && ![0xc4, 0xc8, 0xcc].includes(marker))
      return [view.getUint16(at + 7), view.getUint16(at + 5)];
  }
  return [];
}
