import type { ResolvedPos } from '@tiptap/pm/model';
import { TextSelection, type Transaction } from '@tiptap/pm/state';
import type { Place } from './answerInText';

const words = new Intl.Segmenter(undefined, { granularity: 'word' });

/** Where the word ends that a place is inside of; null between words. */
function endOfWord(place: ResolvedPos): number | null {
  const { parent, parentOffset } = place;
  if (!parent.isTextblock) return null;
  const text = parent.textBetween(0, parent.content.size, null, '\n');
  const word = words.segment(text).containing(parentOffset);
  if (!word?.isWordLike || word.index === parentOffset) return null;
  return place.start() + word.index + word.segment.length;
}

/** Splits no word: the person may have typed on since the recording ended. */
export function insertSpoken(tr: Transaction, { from, to, changed }: Place, text: string): void {
  const start = changed ? to : from;
  const place = tr.doc.resolve(to);
  const end = start === to ? endOfWord(place) : null;
  if (end === null) {
    tr.insertText(`${text} `, start, to);
    return;
  }
  const { anchor, head, to: cursor } = tr.selection;
  tr.insertText(end === place.end() ? ` ${text} ` : ` ${text}`, end);
  // The next letters still belong to the word.
  if (cursor === end) tr.setSelection(TextSelection.create(tr.doc, anchor, head));
}
