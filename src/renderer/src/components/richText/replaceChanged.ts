import type { Node } from '@tiptap/pm/model';
import type { Transaction } from '@tiptap/pm/state';
import { Mapping, ReplaceStep } from '@tiptap/pm/transform';
import { isWord, WORDS } from '@/lib/mergeTexts';
import { besideUndone, clearOfUndone } from './besideUndone';

/**
 * Replaces only what differs, so that every place in the text stays where it is, and undo finds what it takes back.
 * `undone` tells what undo would delete: what comes in is put beside that.
 */
export function replaceChanged(tr: Transaction, next: Node, undone = new Mapping()): void {
  const { doc } = tr;
  const changes = changesIn(doc, next, 0);
  let [end, nextEnd] = [doc.content.size, next.content.size];
  for (const [index, { from, to, size }] of [...changes.entries()].toReversed()) {
    const nextAt = nextEnd - (end - to) - size;
    const start = changes[index - 1]?.to ?? 0;
    const around = { doc, start, end };
    const by = from < to && size === 0 ? clearOfUndone({ ...around, from, to }, undone) : 0;
    const insertion = { ...around, at: from, next, nextAt, size };
    const [first, last] =
      from === to ? (besideUndone(insertion, undone) ?? [from, from]) : [from + by, from + by];
    [end, nextEnd] = [first, nextAt + first - from];
    const slice = next.slice(nextEnd, nextAt + size + last - from);
    if (from < to) tr.step(new ReplaceStep(first, to + by, slice));
    else tr.step(new ReplaceStep(first, first, slice)).delete(first + slice.size, last + slice.size);
  }
}

interface Change {
  from: number;
  to: number;
  /** Of what comes in instead. */
  size: number;
}

/** In the order of the text. `at` is the place right before the node's content. */
export function changesIn(node: Node, next: Node, at: number): Change[] {
  const [old, now] = [partsOf(node), partsOf(next)];
  const changes: Change[] = [];
  let [from, first, nextFirst] = [at, 0, 0];
  for (const [index, nextIndex] of [...pairs(old, now), [old.length, now.length] as const]) {
    const to = old.slice(first, index).reduce((place, part) => place + part.nodeSize, from);
    const size = now.slice(nextFirst, nextIndex).reduce((sum, part) => sum + part.nodeSize, 0);
    if (to > from || size > 0) changes.push({ from, to, size });
    from = to;
    const part = old[index];
    if (part && !part.isLeaf) changes.push(...changesIn(part, now[nextIndex]!, from + 1));
    from += part?.nodeSize ?? 0;
    [first, nextFirst] = [index + 1, nextIndex + 1];
  }
  return changes;
}

/** The children of a node, and of a line its single words, blanks and signs. */
function partsOf(node: Node): Node[] {
  return node.children.flatMap((child) => {
    if (!child.isText) return child;
    let end = 0;
    return child.text!.match(WORDS)!.map((word) => {
      end += word.length;
      return child.cut(end - word.length, end);
    });
  });
}

const MOST_COMPARED = 250_000;

/** The places of parts that are the same ones on both sides, in their order: as many and as much alike as can be. */
function pairs(old: readonly Node[], now: readonly Node[]): (readonly [number, number])[] {
  const shorter = Math.min(old.length, now.length);
  let same = 0;
  while (same < shorter && old[same]!.eq(now[same]!)) same++;
  let rest = 0;
  while (rest < shorter - same && old.at(-1 - rest)!.eq(now.at(-1 - rest)!)) rest++;
  const lengths = [old.length - same - rest, now.length - same - rest] as const;
  // What lies between counts as changed when comparing it would take long.
  const [height, width] = lengths[0] * lengths[1] > MOST_COMPARED ? [0, 0] : lengths;

  const alike = old
    .slice(same, same + height)
    .map((part) => now.slice(same, same + width).map((next) => likeness(part, next)));
  const best = Array.from({ length: height + 1 }, () => new Array<number>(width + 1).fill(0));
  for (let row = height - 1; row >= 0; row--)
    for (let column = width - 1; column >= 0; column--) {
      const both = alike[row]![column]!;
      const paired = both && both + best[row + 1]![column + 1]!;
      best[row]![column] = Math.max(paired, best[row + 1]![column]!, best[row]![column + 1]!);
    }
  const found: [number, number][] = [];
  for (let row = 0, column = 0; row < height && column < width; ) {
    const most = best[row]![column]!;
    const both = alike[row]![column]!;
    // Where words are repeated, the first one is the same: what is added to a text mostly follows it.
    if (both && most === both + best[row + 1]![column + 1]!) found.push([same + row++, same + column++]);
    else if (most === best[row + 1]![column]) row++;
    else column++;
  }
  const at = (start: [number, number], count: number) =>
    Array.from({ length: count }, (_, index) => [start[0] + index, start[1] + index] as const);
  return [...at([0, 0], same), ...found, ...at([old.length - rest, now.length - rest], rest)];
}

/** Of the lines and lists that were compared: a node never changes. */
const known = new WeakMap<Node, ReadonlySet<string>>();

function wordsIn(node: Node): ReadonlySet<string> {
  const text = () => node.textBetween(0, node.content.size, ' ');
  const words = known.get(node) ?? new Set(text().match(WORDS)?.filter(isWord));
  known.set(node, words);
  return words;
}

/** 0 when one can't have become the other. A word outweighs the blanks and signs around it. */
function likeness(part: Node, next: Node): number {
  if (!part.sameMarkup(next)) return 0;
  const isEqual = Number(part.eq(next));
  if (part.isLeaf) return part.text && isWord(part.text) ? 5 * isEqual : isEqual;
  let shared = 0;
  for (const word of wordsIn(part)) shared += Number(wordsIn(next).has(word));
  return isEqual + shared;
}
