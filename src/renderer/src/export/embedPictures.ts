import type { ExportImageRef } from '@shared/export/document';
import type { PictureFile, PictureLookup } from '@shared/export/picture';

/** Writes a text, asking for the address of each picture in it. */
export type PageWriter = (imageSrc: (image: ExportImageRef) => string) => string;

/**
 * A text with its pictures inside, as data addresses. Those of a large guide are longer than a string can be, so
 * the text is written with marks in their place and only its bytes get the pictures.
 */
export function embedPictures(write: PageWriter, find: PictureLookup): Uint8Array {
  const mark = crypto.randomUUID();
  const pictures: PictureFile[] = [];
  const text = write((image) => {
    const picture = find(image);
    return picture ? `${mark}-${pictures.push(picture) - 1}-` : '';
  });
  const encoder = new TextEncoder();
  // Every other part is the number of a picture.
  const parts = text.split(new RegExp(`${mark}-(\\d+)-`)).map((part, index) => {
    if (index % 2 === 0) return { before: encoder.encode(part), bytes: new Uint8Array() };
    const { mime, bytes } = pictures[Number(part)]!;
    return { before: encoder.encode(`data:${mime};base64,`), bytes };
  });
  const page = new Uint8Array(
    parts.reduce((sum, { before, bytes }) => sum + before.length + base64Length(bytes), 0),
  );
  let at = 0;
  for (const { before, bytes } of parts) {
    page.set(before, at);
    at += before.length;
    writeBase64(bytes, page.subarray(at));
    at += base64Length(bytes);
  }
  return page;
}

const DIGITS = new TextEncoder().encode('ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/');
const PADDING = '='.charCodeAt(0);

const base64Length = (bytes: Uint8Array) => Math.ceil(bytes.length / 3) * 4;

function writeBase64(bytes: Uint8Array, into: Uint8Array): void {
  let to = 0;
  for (let from = 0; from < bytes.length; from += 3) {
    const three = (bytes[from]! << 16) | ((bytes[from + 1] ?? 0) << 8) | (bytes[from + 2] ?? 0);
    into[to++] = DIGITS[three >> 18]!;
    into[to++] = DIGITS[(three >> 12) & 63]!;
    into[to++] = DIGITS[(three >> 6) & 63]!;
    into[to++] = DIGITS[three & 63]!;
  }
  const missing = (3 - (bytes.length % 3)) % 3;
  into.fill(PADDING, to - missing, to);
}
