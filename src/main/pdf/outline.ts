import { PDFDict, type PDFDocument, PDFHexString, PDFName, type PDFObject } from '@cantoo/pdf-lib';
import { htmlToText } from '@shared/export/richtext';
import { entry } from './destinations';

const LONGEST_CHAIN = 10_000;
const DEEPEST_ITEM = 12;

/** The bookmarks of the document, in the order of its headings. */
export function outlineItems({ context, catalog }: PDFDocument): PDFDict[] {
  const items: PDFDict[] = [];
  const visit = (first: PDFObject | undefined, depth: number): void => {
    let item = context.lookup(first);
    for (let count = 0; item instanceof PDFDict && count < LONGEST_CHAIN; count += 1) {
      items.push(item);
      if (depth < DEEPEST_ITEM) visit(entry(item, 'First'), depth + 1);
      item = context.lookup(entry(item, 'Next'));
    }
  };
  const root = context.lookup(entry(catalog, 'Outlines'));
  if (root instanceof PDFDict) visit(entry(root, 'First'), 0);
  return items;
}

/**
 * Gives each bookmark the text of its heading. The engine takes it from the printed lines: without the blanks where
 * these wrap, and with the words of Arabic in reverse.
 */
export function nameBookmarks(document: PDFDocument, html: string): void {
  const titles = [...html.matchAll(/<(h[1-6])[ >].*?<\/\1>/gs)]
    .map(([heading]) => htmlToText(heading).replace(/\s+/g, ' ').trim())
    .filter(Boolean);
  const items = outlineItems(document);
  if (items.length !== titles.length) return;
  for (const [at, item] of items.entries()) item.set(PDFName.of('Title'), PDFHexString.fromText(titles[at]!));
}
