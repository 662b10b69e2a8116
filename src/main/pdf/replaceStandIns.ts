import { type PDFDocument, PDFName, PDFRawStream } from '@cantoo/pdf-lib';
import { COMMENT, type PackedPictures } from './pictures';

/** Puts the pictures in the places of their stand-ins. False when the engine did not keep them as they were. */
export function replaceStandIns({ context }: PDFDocument, pictures: PackedPictures): boolean {
  const found = new Set<string>();
  for (const [ref, object] of context.enumerateIndirectObjects()) {
    const path = object instanceof PDFRawStream && commentOf(object.contents);
    const picture = path && pictures.get(path);
    if (!picture) continue;
    const { dict } = object as PDFRawStream;
    dict.set(PDFName.of('Filter'), PDFName.of('FlateDecode'));
    dict.delete(PDFName.of('DecodeParms'));
    context.assign(ref, PDFRawStream.of(dict, picture.data));
    found.add(path);
  }
  return found.size === pictures.size;
}

function commentOf(jpeg: Uint8Array): string | null {
  const [start, marker, high = 0, low = 0] = jpeg.subarray(2, 6);
  if (start !== COMMENT[0] || marker !== COMMENT[1]) return null;
  return Buffer.from(jpeg.subarray(6, 4 + high * 256 + low)).toString();
}
