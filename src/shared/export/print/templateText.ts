import type { PlaceholderTable } from '../placeholderValues';
import { escapeHtml, fillPlaceholders } from '../richtext';

/**
 * A design's text with its placeholders filled. A line, or a part between " · ", that names only values
 * the guide does not have is left out: a lone "Owner:" or "· Rev. 2" would look like a mistake.
 */
export function designText(text: string, values: PlaceholderTable): string {
  return text
    .split('\n')
    .flatMap((line) => {
      const parts = line.split(' · ').filter((part) => !namesNothing(part, values));
      return parts.length > 0 ? [fillPlaceholders(parts.join(' · '), values)] : [];
    })
    .join('\n');
}

function namesNothing(part: string, values: PlaceholderTable): boolean {
  const tokens = part.match(/\[\[[\w-]+\]\]/g) ?? [];
  return tokens.length > 0 && tokens.every((token) => !fillPlaceholders(token, values).trim());
}

/** The text of a cover element or band as HTML; in bands, [[Page]] and [[Pages]] count the pages. */
export function templateText(text: string, values: PlaceholderTable, pageTokens = false): string {
  const html = (piece: string) => escapeHtml(designText(piece, values)).replace(/\r?\n/g, '<br>');
  if (!pageTokens) return html(text);
  return text
    .split(/(\[\[Pages?\]\])/)
    .map((piece) => {
      if (piece === '[[Page]]') return '<span class="pageNumber"></span>';
      return piece === '[[Pages]]' ? '<span class="totalPages"></span>' : html(piece);
    })
    .join('');
}
