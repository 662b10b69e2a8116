import type { ResolvedPos } from '@tiptap/pm/model';
import { TextSelection, type Transaction } from '@tiptap/pm/state';
import type { Place } from './answerInText';
import { textOf, words } from './words';

const MARK = '[!-/:-@_’]';
/** What whoever types them takes for one word, as "e-mail" and "12.50". */
const JOINED = new RegExp(`^(?:${MARK}[\\p{L}\\p{M}\\p{N}]+)+`, 'u');

/** Where the word ends that a place is inside of; null between words. It may go on behind a mark at the cursor. */
function endOfWord(place: ResolvedPos, cursor: number): number | null {
  const { parent, parentOffset } = place;
  const text = textOf(parent);
  const word = words.segment(text).containing(parentOffset - 1);
  if (!word?.isWordLike) return null;
  let end = word.index + word.segment.length;
  end += JOINED.exec(text.slice(end))?.[0].length ?? 0;
  if (place.start() + end + 1 === cursor && new RegExp(MARK).test(text.charAt(end))) end += 1;
  return end > parentOffset ? place.start() + end : null;
}

/** Splits no word: the person may have typed on since the recording ended. */
export function insertSpoken(tr: Transaction, { from, to, changed }: Place, text: string): void {
  const start = changed ? to : from;
  const { anchor, head, to: cursor } = tr.selection;
  // A rewrite of the whole text leaves only the cursor.
  const isGone = start === to && !tr.doc.resolve(to).parent.isTextblock;
  const place = tr.doc.resolve(isGone ? cursor : to);
  const end = start === to ? endOfWord(place, cursor) : null;
  if (end === null && !isGone) {
    tr.insertText(`${text} `, start, to);
    return;
  }
  const at = end ?? cursor;
  tr.insertText(at === place.end() ? ` ${text} ` : ` ${text}`, at);
  // The next letters still belong to the word.
  if (cursor === at) tr.setSelection(TextSelection.create(tr.doc, anchor, head));
}
