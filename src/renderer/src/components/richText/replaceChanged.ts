import type { Node } from '@tiptap/pm/model';
import type { Transaction } from '@tiptap/pm/state';

/** Replaces only what differs, so that the cursor stays where it is, and undo finds what it takes back. */
export function replaceChanged(tr: Transaction, next: Node): void {
  const changed = changedTexts(tr.doc, next, -1);
  if (!changed) replaceBetween(tr, next);
  for (const { start, text, next } of changed?.toReversed() ?? []) {
    const shorter = Math.min(text.length, next.text!.length);
    let same = 0;
    while (same < shorter && text[same] === next.text![same]) same++;
    let rest = 0;
    while (rest < shorter - same && text.at(-1 - rest) === next.text!.at(-1 - rest)) rest++;
    const between = next.text!.length - rest;
    tr.replaceWith(start + same, start + text.length - rest, between > same ? next.cut(same, between) : []);
  }
}

interface ChangedText {
  start: number;
  text: string;
  next: Node;
}

/** Null when more than the words of some texts differs. `at` is the place right before the node. */
function changedTexts(node: Node, next: Node, at: number): ChangedText[] | null {
  if (!node.sameMarkup(next) || node.childCount !== next.childCount) return null;
  if (node.isText) return node.text === next.text ? [] : [{ start: at, text: node.text!, next }];
  const changed: ChangedText[] = [];
  let place = at + 1;
  for (const [index, child] of node.children.entries()) {
    const inside = changedTexts(child, next.child(index), place);
    if (!inside) return null;
    changed.push(...inside);
    place += child.nodeSize;
  }
  return changed;
}

function replaceBetween(tr: Transaction, next: Node): void {
  const start = tr.doc.content.findDiffStart(next.content);
  const end = tr.doc.content.findDiffEnd(next.content);
  if (start === null || !end) return;
  // Where text is repeated, the two searches can run past each other.
  const overlap = Math.max(0, start - Math.min(end.a, end.b));
  tr.replace(start, end.a + overlap, next.slice(start, end.b + overlap));
}
