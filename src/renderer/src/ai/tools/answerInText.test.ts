import { Editor } from '@tiptap/core';
import { history, undo } from '@tiptap/pm/history';
import { Selection } from '@tiptap/pm/state';
import { expect, test } from 'vitest';
import { extensions } from '@/components/richText/extensions';
import { picker, seeds } from '../../../../../test/support/cloudService/unsteady';
import { answerInText } from './answerInText';

const PARAGRAPHS = ['ash birch cedar', 'elm fir', 'hazel'];
const WORDS = PARAGRAPHS.flatMap((text) => text.split(' '));

function openEditor(): Editor {
  const content = PARAGRAPHS.map((text) => ({ type: 'paragraph', content: [{ type: 'text', text }] }));
  const editor = new Editor({ element: null, extensions, content: { type: 'doc', content } });
  // It has no view here, which else says that it is gone.
  Object.defineProperty(editor, 'isDestroyed', { value: false });
  editor.view.updateState(editor.state.reconfigure({ plugins: [history()] }));
  return editor;
}

test('answers replace the words they were asked for, and nothing typed meanwhile', async () => {
  for (const seed of seeds(60)) {
    const pick = picker(seed);
    const editor = openEditor();
    const { view } = editor;
    view.dispatch(editor.state.tr.setSelection(Selection.atEnd(editor.state.doc)));
    const text = () => editor.state.doc.textBetween(0, editor.state.doc.content.size, ' ');
    const type = (digit: string, at: number) => view.dispatch(editor.state.tr.insertText(digit, at));

    const first = pick(WORDS);
    const asked = [first, pick(WORDS.filter((word) => word !== first))];
    const answers = asked.map((word) => {
      const from = 1 + text().indexOf(word) + PARAGRAPHS.findIndex((each) => each.includes(word));
      const answer = new Promise<string>((resolve) => setTimeout(resolve, 0, word.toUpperCase()));
      return answerInText(editor, { from, to: from + word.length }, answer, (tr, place, upper) => {
        tr.insertText(upper, place.from, place.to);
      });
    });
    for (let edits = pick([1, 2, 4, 8]); edits > 0; edits--) {
      const places = Array.from({ length: editor.state.doc.content.size }, (_, at) => at);
      const at = pick(places.filter((at) => editor.state.doc.resolve(at).parent.isTextblock));
      if (pick([true, false, false, false])) view.dispatch(editor.state.tr.split(at));
      else type(pick(['1', '2', '3']), at);
    }
    const typed = text();
    const answered = asked.filter((word) => typed.includes(word));
    const expected = answered.reduce((now, word) => now.replace(word, word.toUpperCase()), typed);
    const outcomes = await Promise.allSettled(answers);
    expect([seed, text()]).toEqual([seed, expected]);
    expect(outcomes.filter(({ status }) => status === 'fulfilled')).toHaveLength(answered.length);

    type('!', 1);
    undo(editor.state, view.dispatch);
    expect([seed, text()]).toEqual([seed, expected]);
    for (const _ of answered) undo(editor.state, view.dispatch);
    expect([seed, text()]).toEqual([seed, typed]);
  }
});
