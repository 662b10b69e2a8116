import { undo } from '@tiptap/pm/history';
import type { Node, ResolvedPos } from '@tiptap/pm/model';
import { type EditorState, TextSelection, type Transaction } from '@tiptap/pm/state';
import { Mapping } from '@tiptap/pm/transform';
import { isWord, wordsOf } from '@/lib/mergeTexts';
import { replaceBetweenWords } from './betweenWords';
import { replaceChanged } from './replaceChanged';

/** The text when everything is undone, and what becomes of each place. */
function undoAll(state: EditorState): { doc: Node; mapping: Mapping } {
  const mapping = new Mapping();
  const apply = (undoing: Transaction) => {
    const applied = state.applyTransaction(undoing);
    for (const tr of applied.transactions) mapping.appendMapping(tr.mapping);
    state = applied.state;
  };
  while (undo(state, apply));
  return { doc: state.doc, mapping };
}

/** Shows a text that was changed elsewhere. Undo leaves what came in, and the cursor stays behind the same letter. */
export function takeIn(tr: Transaction, next: Node, state: EditorState): void {
  const { selection } = tr;
  const undone = undoAll(state).mapping;
  if (!replaceBetweenWords(tr, next, undone)) replaceChanged(tr, next, undone);
  if (!tr.docChanged || !(selection instanceof TextSelection)) return;
  const { $from, $to, empty, anchor } = selection;
  const end = tr.mapping.map($to.pos, $to.parentOffset > 0 ? -1 : 1);
  // What others write right before selected words is not selected.
  const start = empty ? end : Math.min(end, tr.mapping.map($from.pos, 1));
  const [from, to] = [start, end].map((place) => tr.doc.resolve(place)) as [ResolvedPos, ResolvedPos];
  tr.setSelection(anchor === $from.pos ? TextSelection.between(from, to) : TextSelection.between(to, from));
}

const wordsIn = (doc: Node) => new Set(wordsOf(doc.textBetween(0, doc.content.size, ' ')).filter(isWord));

/**
 * Forgets what can be undone when that would delete words which have come in since `before`. Those that replace typed ones
 * stand between others that undo takes back.
 */
export function keepNewWords(state: EditorState, before: Node): EditorState {
  const [old, left] = [wordsIn(before), wordsIn(undoAll(state).doc)];
  if ([...wordsIn(state.doc)].every((word) => old.has(word) || left.has(word))) return state;
  return state.reconfigure({ plugins: [] }).reconfigure({ plugins: state.plugins });
}
