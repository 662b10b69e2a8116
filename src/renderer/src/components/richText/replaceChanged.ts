import { Fragment, type Node } from '@tiptap/pm/model';
import type { Transaction } from '@tiptap/pm/state';
import { isWord, pairs, WORDS } from './pairs';

/** Replaces only what differs, so that every place in the text stays where it is, and undo finds what it takes back. */
export function replaceChanged(tr: Transaction, next: Node): void {
  for (const { from, to, content } of changesIn(tr.doc, next, 0).toReversed())
    tr.replaceWith(from, to, content);
}

interface Change {
  from: number;
  to: number;
  content: Fragment;
}

/** In the order of the text. `at` is the place right before the node's content. */
function changesIn(node: Node, next: Node, at: number): Change[] {
  const [old, now] = [partsOf(node), partsOf(next)];
  const changes: Change[] = [];
  let [from, first, nextFirst] = [at, 0, 0];
  for (const [index, nextIndex] of [
    ...pairs(old, now, isSame, likeness),
    [old.length, now.length] as const,
  ]) {
    const to = old.slice(first, index).reduce((place, part) => place + part.nodeSize, from);
    const content = Fragment.from(now.slice(nextFirst, nextIndex));
    if (to > from || content.size > 0) changes.push({ from, to, content });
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

/** Of the lines and lists that were compared: a node never changes. */
const known = new WeakMap<Node, ReadonlySet<string>>();

function wordsIn(node: Node): ReadonlySet<string> {
  const text = () => node.textBetween(0, node.content.size, ' ');
  const words = known.get(node) ?? new Set(text().match(WORDS)?.filter(isWord));
  known.set(node, words);
  return words;
}

const isSame = (part: Node, next: Node) => part.eq(next);

/** A word outweighs the blanks and signs around it. */
function likeness(part: Node, next: Node): number {
  if (!part.sameMarkup(next)) return 0;
  const isEqual = Number(part.eq(next));
  if (part.isLeaf) return part.text && isWord(part.text) ? 5 * isEqual : isEqual;
  let shared = 0;
  for (const word of wordsIn(part)) shared += Number(wordsIn(next).has(word));
  return isEqual + shared;
}
