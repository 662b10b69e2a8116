import { Fragment, type Node, Slice } from '@tiptap/pm/model';
import { gapBefore, isWord, wordsOf } from '@/lib/mergeTexts';
import { changesIn } from './replaceChanged';

interface Change {
  from: number;
  to: number;
  /** What comes in instead. */
  slice: Slice;
}

/** The one stretch of the text in which all changes lie. */
function stretchOf(base: Node, changed: Node): Change[] {
  const start = base.content.findDiffStart(changed.content);
  const ends = base.content.findDiffEnd(changed.content);
  if (start === null || !ends) return [];
  // Where letters are repeated, the same end may begin before the start.
  const shift = Math.max(0, start - Math.min(ends.a, ends.b));
  return [{ from: start, to: ends.a + shift, slice: changed.slice(start, ends.b + shift) }];
}

/** The single words and lines that changed. */
function changesOf(base: Node, changed: Node): Change[] {
  let growth = 0;
  return changesIn(base, changed, 0).map(({ from, to, size }) => {
    const at = from + growth;
    growth += size - (to - from);
    return { from, to, slice: changed.slice(at, at + size) };
  });
}

const inOrder = (changes: Change[]) => changes.toSorted((a, b) => a.from - b.from || a.to - b.to);

/** Whether words went from one place to another, as when a line is split. */
function movesWords(base: Node, changes: Change[]): boolean {
  const words = (node: Node | Fragment, from: number, to: number) =>
    wordsOf(node.textBetween(from, to, ' ')).filter(isWord);
  return changes.some(({ from, to }, index) => {
    const gone = words(base, from, to);
    return changes
      .toSpliced(index, 1)
      .some(({ slice }) => words(slice.content, 0, slice.size).some((word) => gone.includes(word)));
  });
}

/** Lets both stand behind each other where they were made at the same place; null when both replace the same word. */
function besideEachOther(base: Node, own: Change[], other: Change[]): Change[] | null {
  if (movesWords(base, own) || movesWords(base, other)) return null;
  const isInLine = ({ from }: Change) => base.resolve(from).parent.isTextblock;
  // One's own text stands first, to leave the cursor where it is, and stays together, as undo takes it back as one.
  const isFirst = (change: Change) => isInLine(change) && !own.every(isInLine);
  const changes = [...other.filter(isFirst), ...own, ...other.filter((change) => !isFirst(change))];
  const beside: Change[] = [];
  for (const change of inOrder(changes)) {
    const { from, to, slice } = change;
    const before = beside.at(-1);
    const isSamePlace = before?.from === from && before.to === to;
    if (isSamePlace && before.slice.eq(slice)) continue;
    if (isSamePlace && !/\S/.test(base.textBetween(from, to))) {
      const gap = isInLine(change) && gapBefore(slice.content.textBetween(0, slice.size));
      const content = gap ? Fragment.from(base.type.schema.text(gap)).append(slice.content) : slice.content;
      beside.push({ from: to, to, slice: new Slice(content, 0, 0) });
    } else if (before && before.to > from) return null;
    else beside.push(change);
  }
  return beside;
}

/** The text with what two people have changed in it at once; null when they did so in the same word. */
export function withBoth(base: Node, own: Node, other: Node): Node | null {
  const stretches = inOrder([...stretchOf(base, other), ...stretchOf(base, own)]);
  const [first, last] = stretches;
  if (!first || !last) return null;
  const isApart = first.to < last.from;
  const changes =
    isApart && isWord(base.textBetween(first.to, last.from))
      ? stretches
      : (besideEachOther(base, changesOf(base, own), changesOf(base, other)) ?? (isApart && stretches));
  if (!changes) return null;
  try {
    const both = changes.reduceRight((doc, { from, to, slice }) => doc.replace(from, to, slice), base);
    both.check();
    return both;
  } catch {
    // One has moved lines into a list, the other one out of it.
    return null;
  }
}
