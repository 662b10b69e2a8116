import { PDFDocument, PDFName, type PDFPage, StandardFonts } from '@cantoo/pdf-lib';
import type { PdfSettings } from '@shared/export/pdfSettings';
import { decorate } from './decorate';
import { nameBookmarks } from './outline';
import type { PackedPictures } from './pictures';
import { replaceStandIns } from './replaceStandIns';

const POINTS = 72;

/**
 * `body` was printed from `html`. Puts the cover in front, the pictures in their places, and draws what decorates the
 * pages. Answers null when the places of the pictures are not to be found.
 */
export async function finishPdf(
  body: Uint8Array,
  html: string,
  cover: Uint8Array | null,
  { pageSize, decoration }: Pick<PdfSettings, 'pageSize' | 'decoration'>,
  pictures: PackedPictures = new Map(),
): Promise<Uint8Array | null> {
  const document = await PDFDocument.load(body, { updateMetadata: false });
  if (!replaceStandIns(document, pictures)) return null;
  nameBookmarks(document, html);
  // The engine names itself there.
  document.setCreator('Dovra');
  const font = decoration?.watermark?.text.trim()
    ? await document.embedFont(StandardFonts.HelveticaBold)
    : null;
  for (const page of document.getPages()) {
    trim(page, pageSize);
    if (decoration) decorate(page, { decoration, font, background: true });
  }
  if (cover) {
    const page = await insertCover(document, cover);
    trim(page, pageSize);
    if (decoration?.onCover) decorate(page, { decoration, font, background: false });
  }
  return document.save();
}

async function insertCover(document: PDFDocument, cover: Uint8Array): Promise<PDFPage> {
  const printed = await PDFDocument.load(cover, { updateMetadata: false });
  const [page] = (await document.copyPages(printed, [0])) as [PDFPage];
  // It names the cover's own place in a structure that did not come along.
  page.node.delete(PDFName.of('StructParents'));
  return document.insertPage(0, page);
}

/** The engine rounds the paper up; a coloured cover would show that as a white line. */
function trim(page: PDFPage, { width, height }: PdfSettings['pageSize']): void {
  const printed = page.getSize();
  const [w, h] = [Math.min(printed.width, width * POINTS), Math.min(printed.height, height * POINTS)];
  page.setMediaBox(0, printed.height - h, w, h);
}
