import { escapeRegExp } from '../escapeRegExp';
import { decodeEntities } from '../export/richtext';
import { HIT_END, HIT_START } from '../search';
import type { ReplaceMatch, ReplaceQuery } from '.';

const WORD = '[\\p{L}\\p{N}_]';

/** A comment or a tag. The group makes `split` keep them, at the odd indexes. */
const TAG = /(<!--.*?-->|<\/?[a-zA-Z][^>]*>)/gs;

interface Replaced {
  text: string;
  count: number;
}

/** Null when there is nothing to look for. */
export function matcher({ find, matchCase, wholeWord }: ReplaceQuery): RegExp | null {
  if (!find.trim()) return null;
  const literal = escapeRegExp(find.normalize('NFC'));
  return new RegExp(wholeWord ? `(?<!${WORD})${literal}(?!${WORD})` : literal, matchCase ? 'gu' : 'giu');
}

export function replaceText(text: string, re: RegExp, replacement: string): Replaced {
  const count = text.match(re)?.length ?? 0;
  // A function, so that "$&" and its kin are inserted as typed.
  return { text: count ? text.replace(re, () => replacement) : text, count };
}

/** Replaces between the tags only. Text without a match keeps its character references as written. */
export function replaceHtml(html: string, re: RegExp, replacement: string): Replaced {
  let count = 0;
  const pieces = html.split(TAG).map((piece, index) => {
    if (index % 2 || !piece) return piece;
    const replaced = replaceText(decodeEntities(piece), re, replacement);
    count += replaced.count;
    return replaced.count ? encode(replaced.text) : piece;
  });
  return { text: count ? pieces.join('') : html, count };
}

function encode(text: string): string {
  return text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('\u00a0', '&nbsp;');
}

export const collapseSpaces = (text: string) => text.replace(/\s+/g, ' ');

export function plainOf(html: string): string {
  return collapseSpaces(decodeEntities(html.replace(TAG, ' '))).trim();
}

/** The first match in its context, before and after replacing. */
export function preview(
  text: string,
  re: RegExp,
  replacement: string,
  width = 70,
): Pick<ReplaceMatch, 'before' | 'after'> {
  const at = text.search(re);
  if (at < 0) return { before: text.slice(0, width), after: text.slice(0, width) };
  const [match] = text.match(re)!;
  const room = Math.max(0, width - match.length) / 2;
  const start = Math.max(0, at - Math.floor(room));
  const end = Math.min(text.length, at + match.length + Math.ceil(room));
  const head = (start > 0 ? '…' : '') + text.slice(start, at) + HIT_START;
  const tail = HIT_END + text.slice(at + match.length, end) + (end < text.length ? '…' : '');
  return { before: head + match + tail, after: head + replacement + tail };
}
