import { PDFDict, PDFDocument, PDFName } from '@cantoo/pdf-lib';
import type { PdfSettings } from '@shared/export/pdfSettings';
import { decoded, entry, pageFinder } from './destinations';
import { outlineItems } from './outline';

/** The page of every entry of the contents, from 1; 0 for one that was not found. */
export async function contentsPages(
  pdf: Uint8Array,
  { tocTitles = [], tocTargets = [] }: Pick<PdfSettings, 'tocTitles' | 'tocTargets'>,
): Promise<number[]> {
  const document = await PDFDocument.load(pdf, { updateMetadata: false });
  const pageOf = pageFinder(document);
  const pages = tocTitles.map((_, index) => pageOf(PDFName.of(tocTargets[index] ?? '')));
  if (!pages.includes(0)) return pages;
  // Headings before the contents can have the title of a step, so the outline only fills the gaps.
  const byTitle = await headingPages(pdf, tocTitles);
  return pages.map((page, index) => page || byTitle[index]!);
}

/** The pages of headings that appear in this order, by the titles that the document's outline has for them. */
export async function headingPages(pdf: Uint8Array, titles: readonly string[]): Promise<number[]> {
  const headings = outline(await PDFDocument.load(pdf, { updateMetadata: false }));
  let start = 0;
  return titles.map((title) => {
    const wanted = comparable(title);
    const at = headings.findIndex((heading, index) => index >= start && heading.title === wanted);
    if (at < 0) return 0;
    start = at + 1;
    return headings[at]!.page;
  });
}

function outline(document: PDFDocument): { title: string; page: number }[] {
  const { context } = document;
  const pageOf = pageFinder(document);
  return outlineItems(document).map((item) => {
    const action = context.lookup(entry(item, 'A'));
    const destination = entry(item, 'Dest') ?? (action instanceof PDFDict ? entry(action, 'D') : undefined);
    const title = decoded(context.lookup(entry(item, 'Title')));
    return { title: comparable(title ?? ''), page: pageOf(destination) };
  });
}

/** The outline keeps or drops the spaces around the parts of a heading. */
function comparable(title: string): string {
  return title.replace(/\s+/g, '').toLowerCase();
}
