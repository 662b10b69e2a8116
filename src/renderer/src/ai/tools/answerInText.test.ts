import { Editor } from '@tiptap/core';
import { history, undo } from '@tiptap/pm/history';
import { Selection } from '@tiptap/pm/state';
import { expect, test } from 'vitest';
import { extensions } from '@/components/richText/extensions';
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

test.each(Array.from({ length: 60 }, (_, at) => at + 1))(
  'two answers replace the words they were asked for, and nothing typed meanwhile (seed %i)',
  async (seed) => {
    let random = seed * 7919;
    const below = (limit: number) => {
      random = (random * 48_271) % 2_147_483_647;
      return random % limit;
    };
    const editor = openEditor();
    const { view } = editor;
    view.dispatch(editor.state.tr.setSelection(Selection.atEnd(editor.state.doc)));
    const text = () => editor.state.doc.textBetween(0, editor.state.doc.content.size, ' ');
    const type = (digit: string, at: number) => view.dispatch(editor.state.tr.insertText(digit, at));

    const first = below(WORDS.length);
    const asked = [first, (first + 1 + below(WORDS.length - 1)) % WORDS.length].map((at) => WORDS[at]!);
    const answers = asked.map(async (word) => {
      const from = 1 + text().indexOf(word) + PARAGRAPHS.findIndex((each) => each.includes(word));
      const answer = new Promise<string>((resolve) => setTimeout(resolve, 0, word.toUpperCase()));
      await answerInText(editor, { from, to: from + word.length }, answer, (tr, place, upper) => {
        if (!place.changed) tr.insertText(upper, place.from, place.to);
      });
    });
    for (let edits = 1 + below(8); edits > 0; edits--) {
      const at = 1 + below(editor.state.doc.content.size - 1);
      if (!editor.state.doc.resolve(at).parent.isTextblock) continue;
      if (below(4) === 0) view.dispatch(editor.state.tr.split(at));
      else type(String(below(10)), at);
    }
    const typed = text();
    // With a digit typed onto it, it is another word.
    const isWhole = (word: string) => typed.split(' ').includes(word);
    const expected = asked.reduce(
      (now, word) => (isWhole(word) ? now.replace(word, word.toUpperCase()) : now),
      typed,
    );
    await Promise.all(answers);
    expect(text()).toBe(expected);

    const answered = asked.filter(isWhole);
    if (answered.length === 0) return;
    type('!', 1);
    undo(editor.state, view.dispatch);
    expect(text()).toBe(expected);
    for (const _ of answered) undo(editor.state, view.dispatch);
    expect(text()).toBe(typed);
  },
);

test.each([
  ['the beginning of another word', 'nice ', 'nice ASH'],
  ['the beginning of the same word', 'c', 'cash'],
])('what is typed right before the text may be %s', async (_, letters, expected) => {
  const editor = openEditor();
  const { view } = editor;
  let arrive = (_answer: string) => {};
  const answer = new Promise<string>((resolve) => {
    arrive = resolve;
  });
  const written = answerInText(editor, { from: 1, to: 4 }, answer, (tr, place, upper) => {
    if (!place.changed) tr.insertText(upper, place.from, place.to);
  });
  for (const [at, letter] of [...letters].entries()) {
    view.dispatch(editor.state.tr.insertText(letter, at + 1));
    view.dispatch(editor.state.tr.setSelection(Selection.near(editor.state.doc.resolve(at + 2))));
    arrive('ASH');
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  await written;
  expect(editor.state.doc.firstChild?.textContent).toBe(`${expected} birch cedar`);
});
