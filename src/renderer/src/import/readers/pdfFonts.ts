import { unnamedLigatures } from '@shared/docimport/pdf/ligatures';
import type { PDFDocumentProxy } from 'pdfjs-dist';

/** For each font, by name, the letters to read in place of a character. */
export type Ligatures = Map<string, Map<string, string>>;

/** Windows' own PDF printer does not tell the letters of ligatures. The fonts do, but PDF.js does not hand them out. */
export async function readLigatures(pdf: PDFDocumentProxy, bytes: Uint8Array): Promise<Ligatures> {
  const found: Ligatures = new Map();
  const metadata = await pdf.getMetadata().catch(() => null);
  const { Producer: producer } = (metadata?.info ?? {}) as { Producer?: unknown };
  if (producer !== 'Microsoft: Print To PDF') return found;
  const { decodePDFRawStream, PDFArray, PDFDict, PDFDocument, PDFName, PDFRawStream } = await import(
    '@cantoo/pdf-lib'
  );
  const { context } = await PDFDocument.load(bytes, { updateMetadata: false });
  for (const [, font] of context.enumerateIndirectObjects()) {
    if (!(font instanceof PDFDict)) continue;
    const name = font.lookup(PDFName.of('BaseFont'));
    const toUnicode = font.lookup(PDFName.of('ToUnicode'));
    const [descendant] = font.lookupMaybe(PDFName.of('DescendantFonts'), PDFArray)?.asArray() ?? [];
    const descriptor = context.lookupMaybe(descendant, PDFDict)?.lookup(PDFName.of('FontDescriptor'));
    const file = descriptor instanceof PDFDict && descriptor.lookup(PDFName.of('FontFile2'));
    if (!(name instanceof PDFName && toUnicode instanceof PDFRawStream && file instanceof PDFRawStream))
      continue;
    const map = new TextDecoder('latin1').decode(decodePDFRawStream(toUnicode).decode());
    found.set(name.decodeText(), unnamedLigatures(decodePDFRawStream(file).decode(), map));
  }
  return found;
}
