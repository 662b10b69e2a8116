import type { Editor, Range } from '@tiptap/core';
import { closeHistory } from '@tiptap/pm/history';
import { Selection, type Transaction } from '@tiptap/pm/state';

/** Where the text stands by now that an answer was asked for. */
export interface Place extends Range {
  /** The text itself is no longer the same. */
  changed: boolean;
}

/**
 * Waits for an answer and writes it where it was asked for, wherever that has moved while the person went on writing:
 * what is typed at the edges stays. Undo takes back the answer alone.
 */
export async function answerInText<T>(
  editor: Editor,
  range: Range,
  answer: Promise<T>,
  write: (tr: Transaction, place: Place, answer: T) => void,
): Promise<void> {
  const { doc } = editor.state;
  let from = Math.max(range.from, Selection.atStart(doc).from);
  let to = Math.min(range.to, Selection.atEnd(doc).to);
  const asked = doc.slice(from, to);
  const follow = (edit: { transaction: Transaction; appendedTransactions: Transaction[] }) => {
    for (const { mapping } of [edit.transaction, ...edit.appendedTransactions]) {
      to = mapping.map(to, -1);
      from = Math.min(mapping.map(from, 1), to);
    }
  };
  editor.on('transaction', follow);
  try {
    const answered = await answer;
    if (editor.isDestroyed) return;
    const { tr } = editor.state;
    write(tr, { from, to, changed: !tr.doc.slice(from, to).eq(asked) }, answered);
    if (!tr.docChanged) return;
    editor.view.dispatch(closeHistory(tr));
    // What is typed next would else be undone together with the answer.
    editor.view.dispatch(closeHistory(editor.state.tr));
  } finally {
    editor.off('transaction', follow);
  }
}
