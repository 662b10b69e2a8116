import { undo } from '@tiptap/pm/history';
import type { Node } from '@tiptap/pm/model';
import { type EditorState, TextSelection, type Transaction } from '@tiptap/pm/state';
import { Mapping } from '@tiptap/pm/transform';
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
  replaceChanged(tr, next, undoAll(state));
  if (!tr.docChanged || !(selection instanceof TextSelection)) return;
  const [anchor, head] = [selection.$anchor, selection.$head].map(({ pos, parentOffset }) =>
    tr.doc.resolve(tr.mapping.map(pos, parentOffset > 0 ? -1 : 1)),
  );
  tr.setSelection(TextSelection.between(anchor!, head!));
}
