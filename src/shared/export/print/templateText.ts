import type { PlaceholderTable } from '../placeholderValues';
import { escapeHtml, fillPlaceholders } from '../richtext';

/** The text of a cover element or band as HTML; in bands, [[Page]] and [[Pages]] count the pages. */
export function templateText(text: string, values: PlaceholderTable, pageTokens = false): string {
  const html = (piece: string) => escapeHtml(fillPlaceholders(piece, values)).replace(/\r?\n/g, '<br>');
  if (!pageTokens) return html(text);
  return text
    .split(/(\[\[Pages?\]\])/)
    .map((piece) => {
      if (piece === '[[Page]]') return '<span class="pageNumber"></span>';
      return piece === '[[Pages]]' ? '<span class="totalPages"></span>' : html(piece);
    })
    .join('');
}
