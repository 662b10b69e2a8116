import type { Node, ResolvedPos } from '@tiptap/pm/model';
import { Selection } from '@tiptap/pm/state';
import type { Mapping } from '@tiptap/pm/transform';

export interface Insertion {
  doc: Node;
  at: number;
  /** The document that results, and where the insertion stands there. */
  next: Node;
  nextAt: number;
  size: number;
  /** The text between these places stays as it is. */
  start: number;
  end: number;
}

const tokenAt = (doc: Node, place: number) => doc.slice(place, place + 1);

/**
 * Where an insertion leads to the same document, but undo does not delete it with the text around it: "b " behind "a " is
 * the same as " b" behind "a". Answers a range when the blank or line break before it has to be replaced by a new one, which
 * undo leaves; null when undo deletes it all the same.
 */
export function besideUndone(
  insertion: Insertion,
  undone: Mapping,
): readonly [from: number, to: number] | null {
  const { doc, at, next, nextAt, size, start, end } = insertion;
  // The middle of a character or tag is deleted only together with it.
  const isUndone = (place: number) => undone.mapResult(place + 0.5).deletedAcross;
  const risk = (place: number) => {
    if (!isUndone(place - 1) || !isUndone(place)) return 0;
    // Between two changes, it stays, but may lose its blank or line break.
    return undone.mapResult(place).deletedAcross ? 2 : 1;
  };

  let best = at;
  for (const side of [-1, 1])
    for (let place = at + side; risk(best) > 0 && place >= start && place <= end; place += side) {
      const passed = Math.min(place, place - side);
      const nextPassed = passed - at + nextAt + (side < 0 ? size : 0);
      if (!tokenAt(doc, passed).eq(tokenAt(next, nextPassed))) break;
      if (risk(place) < risk(best)) best = place;
    }
  if (risk(best) < 2) return [best, best];

  const isFree = (place: number) => risk(place) < 2 && doc.resolve(place).parent.isTextblock;
  let first = at;
  while (first > start && !isFree(first) && !/\S/.test(doc.textBetween(first - 1, first))) first--;
  const behind = Selection.findFrom(doc.resolve(at), 1, true)?.$head;
  const isGap = isFree(first) && behind && behind.pos <= end && isInSameKind(doc.resolve(first), behind);
  return isGap ? [first, behind.pos] : null;
}

/** Whether both are in the same kind of line and list, so that what lies between can be deleted. */
export function isInSameKind(before: ResolvedPos, behind: ResolvedPos): boolean {
  const kinds = (place: ResolvedPos) =>
    Array.from({ length: place.depth + 1 }, (_, depth) => place.node(depth).type.name).join();
  return kinds(before) === kinds(behind);
}

interface Deletion {
  doc: Node;
  from: number;
  to: number;
  start: number;
  end: number;
}

/**
 * How far a deletion moves to take no part of what undo would delete: that could no longer be undone. "b " behind "a " is
 * the same as " b" behind "a" here too.
 */
export function clearOfUndone({ doc, from, to, start, end }: Deletion, undone: Mapping): number {
  const risk = (by: number) =>
    [from, to].filter((place) => undone.mapResult(place + by).deletedAcross).length;
  let best = 0;
  for (const side of [-1, 1])
    for (let by = side; risk(best) > 0 && from + by >= start && to + by <= end; by += side) {
      const [passed, taken] = side < 0 ? [from + by, to + by] : [to + by - 1, from + by - 1];
      if (!tokenAt(doc, passed).eq(tokenAt(doc, taken))) break;
      if (risk(by) < risk(best)) best = by;
    }
  return best;
}
