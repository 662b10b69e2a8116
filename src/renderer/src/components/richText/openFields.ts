import { createDocument, getHTMLFromFragment } from '@tiptap/core';
import { closeHistory } from '@tiptap/pm/history';
import type { Node } from '@tiptap/pm/model';
import type { Transaction } from '@tiptap/pm/state';
import type { Editor } from '@tiptap/react';
import { useLayoutEffect } from 'react';
import { editKey, readText, type SavedText, saveEdit } from '@/stores/unsavedEdits';
import { replaceChanged } from './replaceChanged';

/** What each editor writes, also after its field is gone. */
const texts = new WeakMap<Editor, SavedText>();

/** The editors on the page, by the `editKey` of their text. */
const open = new Map<string, Editor>();

export function useOpenField(editor: Editor, text: SavedText): void {
  useLayoutEffect(() => {
    const key = editKey(text);
    texts.set(editor, text);
    open.set(key, editor);
    return () => void open.delete(key);
  });
}

/** Of the guide that the editor's text belongs to, unless it was deleted for good. */
export async function saveVersion(editor: Editor, label: string): Promise<void> {
  const { guideId } = texts.get(editor)!;
  if (await api.guides.get(guideId)) await api.versions.create(guideId, label);
}

/** Makes a change that undo takes back alone. */
export function dispatchAlone(editor: Editor, tr: Transaction): void {
  editor.view.dispatch(closeHistory(tr));
  // What is typed next would else be undone together with it.
  editor.view.dispatch(closeHistory(editor.state.tr));
}

/**
 * The text of an editor whose field is gone, as it is by now. `save` must be called at once: it writes to the field
 * that has come for the same text, or else to the library.
 */
export async function reopenText(editor: Editor): Promise<{ doc: Node; save: (doc: Node) => void }> {
  const { doc } = editor.state;
  const { schema } = doc.type;
  const text = texts.get(editor)!;
  const toHtml = ({ content }: Node) => getHTMLFromFragment(content, schema);
  // What can't be saved, because the step or guide is deleted for good, is kept as a draft.
  const stored = (await readText(text)) ?? toHtml(doc);
  const field = open.get(editKey(text));
  const current = createDocument(field?.getJSON() ?? stored, schema);
  // Loading a text drops the blanks at its lines' ends, which is no change.
  const isSame = current.eq(createDocument(toHtml(doc), schema));
  return {
    doc: isSame ? doc : current,
    save(changed) {
      if (!field) return saveEdit({ ...text, value: toHtml(changed), base: stored });
      const { tr } = field.state;
      replaceChanged(tr, createDocument(changed.toJSON(), field.schema));
      dispatchAlone(field, tr);
    },
  };
}
