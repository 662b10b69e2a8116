import { numberedLike } from '@shared/stepLinks';
import { createDocument } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import type { Editor } from '@tiptap/react';
import { useLayoutEffect, useState } from 'react';
import { Draft, type SaveText } from '@/lib/draft';
import { isEmpty, parseOptions } from './extensions';
import { takeIn } from './takeIn';

/** The rules of self-saving fields for a formatted text. Until the person types, it stands as stored. */
class RichDraft {
  private readonly draft: Draft;
  /** What the document holds, in the form it was given. */
  private shown: string;
  /** What the field was given last, and how that is stored: once typing is taken back, the text is the same again. */
  private given: { text: string; stored: string; doc: Node };

  constructor(
    private readonly editor: Editor,
    value: string,
    private stored: string,
    onCommit: SaveText,
  ) {
    this.shown = value;
    this.given = { text: value, stored, doc: editor.state.doc };
    this.draft = new Draft(value, onCommit, (text) => this.show(text), { savesBlank: true });
  }

  enter = () => this.draft.enter();
  leave = () => this.draft.leave();

  typed(): void {
    const { doc } = this.editor.state;
    const written = () => (isEmpty(doc) ? '' : this.editor.getHTML());
    this.shown = doc.eq(this.given.doc) ? this.given.text : written();
    this.draft.type(this.shown);
  }

  take(value: string, stored: string, onCommit: SaveText): void {
    this.stored = stored;
    this.draft.onCommit = (text) =>
      onCommit(text === this.given.text ? this.given.stored : numberedLike(text, this.given.stored));
    this.draft.take(value);
  }

  private show(text: string): void {
    if (text === this.shown) return;
    this.shown = text;
    this.editor
      .chain()
      .setMeta('addToHistory', false)
      .setMeta('preventAutolink', true)
      .setMeta('preventUpdate', true)
      .command(({ tr }) => {
        takeIn(tr, createDocument(text, this.editor.schema, parseOptions(text)), this.editor.state);
        return true;
      })
      .run();
    this.given = { text, stored: this.stored, doc: this.editor.state.doc };
  }
}

export function useRichDraft(editor: Editor, value: string, stored: string, onCommit: SaveText): RichDraft {
  const [draft] = useState(() => new RichDraft(editor, value, stored, onCommit));
  useLayoutEffect(() => draft.take(value, stored, onCommit));
  useLayoutEffect(() => () => draft.leave(), [draft]);
  return draft;
}
