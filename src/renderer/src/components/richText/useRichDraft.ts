import { numberedLike } from '@shared/stepLinks';
import { createDocument } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import type { Editor } from '@tiptap/react';
import { useLayoutEffect, useState } from 'react';
import { Draft, type SaveText } from '@/lib/draft';
import { isEmpty, parseOptions } from './extensions';
import { replaceChanged } from './replaceChanged';

/** A `Draft` of a formatted text. When a text from elsewhere shows, undo begins anew: it would mix the two. */
class RichDraft {
  private readonly draft: Draft;
  /** What the document holds, in the form it was given. */
  private shown: string;
  /** What the field was given last, and how that is stored: once typing is taken back, the text is the same again. */
  private given: { text: string; stored: string; doc: Node };
  /** The stored text that undo belongs to. */
  private own: string;

  constructor(
    private readonly editor: Editor,
    value: string,
    private stored: string,
    onCommit: SaveText,
  ) {
    this.shown = value;
    this.own = stored;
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
    this.draft.onCommit = (text) => {
      this.own = text === this.given.text ? this.given.stored : numberedLike(text, this.given.stored);
      return onCommit(this.own);
    };
    this.draft.take(value);
  }

  private show(text: string): void {
    if (text === this.shown) return;
    this.shown = text;
    const { editor, stored } = this;
    editor
      .chain()
      .setMeta('addToHistory', false)
      .setMeta('preventAutolink', true)
      .setMeta('preventUpdate', true)
      .command(({ tr }) => {
        replaceChanged(tr, createDocument(text, editor.schema, parseOptions(text)));
        return true;
      })
      .run();
    this.given = { text, stored, doc: editor.state.doc };
    // Otherwise, only the steps that it names have got other numbers.
    if (stored !== this.own) this.forgetHistory();
    this.own = stored;
  }

  private forgetHistory(): void {
    const { state, view } = this.editor;
    view.updateState(state.reconfigure({ plugins: [] }).reconfigure({ plugins: state.plugins }));
  }
}

export function useRichDraft(editor: Editor, value: string, stored: string, onCommit: SaveText): RichDraft {
  const [draft] = useState(() => new RichDraft(editor, value, stored, onCommit));
  useLayoutEffect(() => draft.take(value, stored, onCommit));
  useLayoutEffect(() => () => draft.leave(), [draft]);
  return draft;
}
