import type { Editor, Range } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { Selection, type Transaction } from '@tiptap/pm/state';
import type { Mapping } from '@tiptap/pm/transform';
import { dispatchAlone, reopenText, saveVersion } from '@/components/richText/openFields';
import { replaceChanged } from '@/components/richText/replaceChanged';
import { isInWord } from './words';

/** Where the text stands by now that an answer was asked for. */
export interface Place extends Range {
  /** The text itself is no longer the same, or letters were typed onto its first or last word. */
  changed: boolean;
}

/** Whether the person types on within a moment. */
function typesOn(editor: Editor): Promise<boolean> {
  return new Promise((resolve) => {
    const end = (typed: boolean) => {
      clearTimeout(pause);
      editor.off('transaction', goOn);
      resolve(typed);
    };
    const goOn = () => end(true);
    const pause = setTimeout(end, 1000, false);
    editor.on('transaction', goOn);
  });
}

/**
 * Waits for an answer and writes it where it was asked for, wherever that has moved while the person went on writing:
 * what is typed at the edges stays. Undo takes back the answer alone. The text's field may be gone by then: an answer that
 * replaces text names the version to save before.
 */
export async function answerInText<T>(
  editor: Editor,
  range: Range,
  answer: Promise<T>,
  write: (tr: Transaction, place: Place, answer: T) => void,
  version?: string,
): Promise<void> {
  const { doc } = editor.state;
  let from = Math.max(range.from, Selection.atStart(doc).from);
  let to = Math.min(range.to, Selection.atEnd(doc).to);
  const asked = doc.slice(from, to);
  const wasCut = [from, to].map((edge) => isInWord(doc.resolve(edge)));
  const isLonger = (now: Node) =>
    asked.size > 0 && [from, to].some((edge, at) => !wasCut[at] && isInWord(now.resolve(edge)));
  const move = (mapping: Mapping) => {
    to = mapping.map(to, -1);
    from = Math.min(mapping.map(from, 1), to);
  };
  const follow = (edit: { transaction: Transaction; appendedTransactions: Transaction[] }) => {
    for (const { mapping } of [edit.transaction, ...edit.appendedTransactions]) move(mapping);
  };
  editor.on('transaction', follow);
  try {
    const answered = await answer;
    // An edit would end an input method's word half-way, and its letters would stay.
    while (!editor.isDestroyed && editor.view.composing) await typesOn(editor);
    // Letters right before the text may yet become a word of their own.
    while (editor.state.selection.to === from && isLonger(editor.state.doc) && (await typesOn(editor)));
    // Undo reaches no text whose field is gone.
    if (editor.isDestroyed && version) await saveVersion(editor, version);
    const reopened = editor.isDestroyed ? await reopenText(editor) : null;
    const { tr } = editor.state;
    if (reopened) {
      replaceChanged(tr, reopened.doc);
      move(tr.mapping);
    }
    const before = tr.doc;
    write(tr, { from, to, changed: isLonger(before) || !before.slice(from, to).eq(asked) }, answered);
    if (tr.doc === before) return;
    if (reopened) reopened.save(tr.doc);
    else dispatchAlone(editor, tr);
  } finally {
    editor.off('transaction', follow);
  }
}
