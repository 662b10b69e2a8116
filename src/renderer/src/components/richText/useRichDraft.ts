import { numberedLike } from '@shared/stepLinks';
import { createDocument } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import type { Editor } from '@tiptap/react';
import { useLayoutEffect, useState } from 'react';
import { Draft, type SaveText } from '@/lib/draft';
import { isEmpty, parseOptions } from './extensions';
import { keepNewWords, takeIn } from './takeIn';
import { withBoth } from './withBoth';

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
    this.draft = new Draft(value, onCommit, (text) => this.show(text), {
      savesBlank: true,
      merge: (text, before) => this.merge(text, before),
    });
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
    const { editor } = this;
    const { doc } = editor.state;
    // Otherwise, at most the steps that it names have got other numbers.
    const isChanged = stored !== this.stored;
    this.stored = stored;
    this.draft.onCommit = (text) =>
      onCommit(text === this.given.text ? this.given.stored : numberedLike(text, this.given.stored));
    this.draft.take(value);
    if (isChanged && !editor.isFocused && !doc.eq(editor.state.doc))
      editor.view.updateState(keepNewWords(editor.state, doc));
  }

  private show(text: string): void {
    if (text === this.shown) return;
    this.shown = text;
    this.takeIn(this.parse(text), true);
    this.given = { text, stored: this.stored, doc: this.editor.state.doc };
  }

  /** Someone else has changed the text since the person began to type, which is still to be saved. */
  private merge(text: string, before: string): void {
    const doc = this.parse(text);
    const both = withBoth(this.parse(before), this.editor.state.doc, doc);
    if (!both) return;
    this.given = { text, stored: this.stored, doc };
    this.takeIn(both, false);
  }

  private readonly parse = (text: string) => createDocument(text, this.editor.schema, parseOptions(text));

  private takeIn(doc: Node, isSaved: boolean): void {
    this.editor
      .chain()
      .setMeta('addToHistory', false)
      .setMeta('preventAutolink', true)
      .setMeta('preventUpdate', isSaved)
      .command(({ tr }) => {
        takeIn(tr, doc, this.editor.state);
        return true;
      })
      .run();
  }
}

export function useRichDraft(editor: Editor, value: string, stored: string, onCommit: SaveText): RichDraft {
  const [draft] = useState(() => new RichDraft(editor, value, stored, onCommit));
  useLayoutEffect(() => draft.take(value, stored, onCommit));
  useLayoutEffect(() => () => draft.leave(), [draft]);
  return draft;
}
