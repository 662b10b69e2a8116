import type { Node } from '@tiptap/pm/model';

interface Change {
  from: number;
  to: number;
  /** How much longer the text got. */
  growth: number;
}

/** The one stretch of the text in which all changes lie. */
function changeOf(base: Node, changed: Node): Change | null {
  const from = base.content.findDiffStart(changed.content);
  const ends = base.content.findDiffEnd(changed.content);
  if (from === null || !ends) return null;
  // Where letters are repeated, the same end may begin before the start.
  const shift = Math.max(0, from - Math.min(ends.a, ends.b));
  return { from, to: ends.a + shift, growth: ends.b - ends.a };
}

/** The text with what two people have changed in it at once; null when they did so in the same place. */
export function withBoth(base: Node, own: Node, other: Node): Node | null {
  const [ownChange, change] = [changeOf(base, own), changeOf(base, other)];
  if (!ownChange || !change || (ownChange.from <= change.to && change.from <= ownChange.to)) return null;
  const moved = change.from > ownChange.to ? ownChange.growth : 0;
  try {
    const both = own.replace(
      change.from + moved,
      change.to + moved,
      other.slice(change.from, change.to + change.growth),
    );
    both.check();
    return both;
  } catch {
    // One has moved lines into a list, the other one out of it.
    return null;
  }
}
