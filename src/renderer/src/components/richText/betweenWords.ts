import type { Node, ResolvedPos } from '@tiptap/pm/model';
import { Selection, type Transaction } from '@tiptap/pm/state';
import { type Mapping, ReplaceStep } from '@tiptap/pm/transform';
import { wordsOf } from '@/lib/mergeTexts';
import { besideUndone, clearOfUndone, isInSameKind } from './besideUndone';

/** The one range in which two documents differ. */
interface Difference {
  from: number;
  to: number;
  nextTo: number;
}

function splitsWord({ nodeBefore, nodeAfter }: ResolvedPos): boolean {
  const [before, after] = [nodeBefore?.text?.at(-1), nodeAfter?.text?.[0]];
  return Boolean(before?.trim() && after && wordsOf(before + after).length === 1);
}

/** Null when words were changed, or more than one place. */
function differenceBetweenWords(doc: Node, next: Node): Difference | null {
  const start = doc.content.findDiffStart(next.content);
  const ends = doc.content.findDiffEnd(next.content);
  if (start === null || !ends) return null;
  // Where letters are repeated, the same end may begin before the start: then the range can be moved back by as much.
  for (let shift = Math.max(0, start - Math.min(ends.a, ends.b)), from = start; shift >= 0; shift--, from--) {
    const [to, nextTo] = [ends.a + shift, ends.b + shift];
    const cutsWord = (text: Node, end: number) =>
      from < end && [from, end].some((place) => splitsWord(text.resolve(place)));
    if (cutsWord(doc, to) || cutsWord(next, nextTo)) continue;
    const isReplaced = /\S/.test(doc.textBetween(from, to)) && /\S/.test(next.textBetween(from, nextTo));
    // The same sign may end the line before and a new one after.
    const isBeforeSign = /^[^\s\p{L}\p{M}\p{N}]/u.test(doc.resolve(to).nodeAfter?.text ?? '');
    return isReplaced || isBeforeSign ? null : { from, to, nextTo };
  }
  return null;
}

/** What to replace, so that undo neither deletes what comes in nor misses a part of what it takes back. */
function rangeFor({ from, to, nextTo }: Difference, doc: Node, next: Node, undone: Mapping) {
  const around = { doc, start: 0, end: doc.content.size };
  if (from === to)
    return besideUndone({ ...around, at: from, next, nextAt: from, size: nextTo - from }, undone);
  if (from === nextTo) {
    const by = clearOfUndone({ ...around, from, to }, undone);
    return [from + by, to + by] as const;
  }
  const before = Selection.findFrom(doc.resolve(from), -1, true)?.$head;
  const behind = Selection.findFrom(doc.resolve(to), 1, true)?.$head;
  if (!before || !behind || !isInSameKind(before, behind)) return null;
  return undone.mapResult(before.pos).deletedAcross ? null : ([before.pos, behind.pos] as const);
}

/**
 * Replaces what came in or went between two words. Both stay as they are, also when their line was split or joined there, as
 * Enter and Backspace do. Answers whether the documents differ in such a way.
 */
export function replaceBetweenWords(tr: Transaction, next: Node, undone: Mapping): boolean {
  const { doc } = tr;
  const difference = differenceBetweenWords(doc, next);
  const range = difference && rangeFor(difference, doc, next, undone);
  if (!range) return false;
  const [first, last] = range;
  const slice = next.slice(first, last + difference.nextTo - difference.to);
  tr.step(new ReplaceStep(first, first, slice)).delete(first + slice.size, last + slice.size);
  return true;
}
