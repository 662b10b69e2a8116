import { undo } from '@tiptap/pm/history';
import type { Node, ResolvedPos } from '@tiptap/pm/model';
import { type EditorState, TextSelection, type Transaction } from '@tiptap/pm/state';
import { Mapping } from '@tiptap/pm/transform';
import { replaceBetweenWords } from './betweenWords';
import { replaceChanged } from './replaceChanged';

/** What becomes of each place when everything is undone. */
function undoAll(state: EditorState): Mapping {
  const mapping = new Mapping();
  const apply = (undoing: Transaction) => {
    const applied = state.applyTransaction(undoing);
    for (const tr of applied.transactions) mapping.appendMapping(tr.mapping);
    state = applied.state;
  };
  while (undo(state, apply));
  return mapping;
}

/** Shows a text that was changed elsewhere. Undo leaves what came in, and the cursor stays behind the same letter. */
export function takeIn(tr: Transaction, next: Node, state: EditorState): void {
  const { selection } = tr;
  const undone = undoAll(state);
  if (!replaceBetweenWords(tr, next, undone)) replaceChanged(tr, next, undone);
  if (!tr.docChanged || !(selection instanceof TextSelection)) return;
  const { $from, $to, empty, anchor } = selection;
  const end = tr.mapping.map($to.pos, $to.parentOffset > 0 ? -1 : 1);
  // What others write right before selected words is not selected.
  const start = empty ? end : Math.min(end, tr.mapping.map($from.pos, 1));
  const [from, to] = [start, end].map((place) => tr.doc.resolve(place)) as [ResolvedPos, ResolvedPos];
  tr.setSelection(anchor === $from.pos ? TextSelection.between(from, to) : TextSelection.between(to, from));
}
