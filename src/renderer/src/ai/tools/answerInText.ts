import type { Editor, Range } from '@tiptap/core';
import { closeHistory } from '@tiptap/pm/history';
import type { Transaction } from '@tiptap/pm/state';

/**
 * Waits for an answer and writes it over the words that it was asked for, wherever these stand by then: the person may
 * go on writing around them. When the words themselves have changed or their field is gone, they stay as they are.
 */
export async function answerInText<T>(
  editor: Editor,
  { from, to }: Range,
  answer: Promise<T>,
  write: (tr: Transaction, place: Range, answer: T) => void,
): Promise<void> {
  const asked = editor.state.doc.slice(from, to);
  const follow = ({ transaction: { mapping } }: { transaction: Transaction }) => {
    from = mapping.map(from, 1);
    to = Math.max(from, mapping.map(to, -1));
  };
  editor.on('transaction', follow);
  try {
    const answered = await answer;
    // An edit would break off a word that an input method is composing.
    while (!editor.isDestroyed && editor.view.composing) await new Promise((go) => setTimeout(go, 100));
    if (editor.isDestroyed || !editor.state.doc.slice(from, to).eq(asked))
      throw new Error('The text was changed while the AI rewrote it, so it was left as it is.');
    const { tr } = editor.state;
    write(tr, { from, to }, answered);
    dispatchAlone(editor, tr);
  } finally {
    editor.off('transaction', follow);
  }
}

/** Makes a change that undo takes back alone. */
export function dispatchAlone(editor: Editor, tr: Transaction): void {
  editor.view.dispatch(closeHistory(tr));
  // What is typed next would else be undone together with it.
  editor.view.dispatch(closeHistory(editor.state.tr));
}
