import { getSchema } from '@tiptap/core';
import { splitBlock } from '@tiptap/pm/commands';
import { history, undo } from '@tiptap/pm/history';
import type { Node } from '@tiptap/pm/model';
import { EditorState, TextSelection, type Transaction } from '@tiptap/pm/state';
import { expect, test } from 'vitest';
import { picker } from '../../../../../test/support/cloudService/unsteady';
import { extensions } from './extensions';
import { takeIn } from './takeIn';
import { withBoth } from './withBoth';

const schema = getSchema(extensions);

/** Each part is a word, or the end of a line. */
function textOf(parts: readonly string[]): Node {
  const lines = parts.join(' ').split('/');
  const line = (words: string) => schema.node('paragraph', null, words ? [schema.text(words)] : []);
  return schema.node('doc', null, lines.map(line));
}

test.each(Array.from({ length: 300 }, (_, at) => at + 1))(
  'a text has what two people changed in different places, in whatever order (seed %i)',
  (seed) => {
    const pick = picker(seed);
    const part = () => pick(['to', 'to', 'too', 'a', '/']);
    const part4 = () => [part(), part(), part(), part()].slice(pick([0, 1, 2, 3, 4]));
    const [start, before, between, after, end] = [part4(), part4(), part4(), part4(), part4()] as const;
    const mark = (name: string) => [name, ...part4(), name];
    const [own, other] = [mark('own'), mark('other')];
    const text = (first: string[], second: string[]) =>
      textOf([...start, ...first, 'x', ...between, 'y', ...second, ...end]);
    const base = text(before, after);
    const both = text(own, other);
    expect(withBoth(base, text(own, after), text(before, other))?.eq(both)).toBe(true);
    expect(withBoth(base, text(before, other), text(own, after))?.eq(both)).toBe(true);
    const same = (word: string) => textOf([...start, word, ...end]);
    expect(withBoth(same('x'), same('xa'), same('xb'))).toBeNull();
  },
);

test('a new line that begins right before another word is no change of that word', () => {
  const [base, own, other] = ['a b c', 'a b mine c', 'a b/others c'].map((text) => textOf([text]));
  expect(withBoth(base!, own!, other!)?.textContent).toMatch(/mine.*others|others.*mine/);
});

test.each(Array.from({ length: 300 }, (_, at) => at + 1))(
  'words and lines that two people wrote at the same place are all kept, and undo takes back only one’s own (seed %i)',
  (seed) => {
    const pick = picker(seed);
    const words = pick([[''], ['o1.'], ['o1', 'o2', '/', 'o3.'], ['o1', '/', '/', 'o2']]);
    const base = textOf(words);
    const ends: number[] = [];
    base.descendants((node, at) => void (node.isTextblock && ends.push(at + node.nodeSize - 1)));
    const end = pick(ends);
    const write = (name: string) => {
      let state = EditorState.create({
        doc: base,
        selection: TextSelection.create(base, end),
        plugins: [history()],
      });
      const apply = (tr: Transaction) => {
        state = state.apply(tr);
      };
      const [writesOn, addsLine] = pick([
        [true, false],
        [false, true],
        [true, true],
      ]);
      if (writesOn) apply(state.tr.insertText(` ${name}1${pick(['', '.'])}`));
      if (addsLine) splitBlock(state, apply);
      if (addsLine) apply(state.tr.insertText(`${name}2`));
      return state;
    };
    const linesOf = (doc: Node, without: string) =>
      doc.children.map((line) => line.textContent.match(/\w+/g)?.filter((word) => !word.startsWith(without)));
    const wordsOf = (doc: Node, without: string) => linesOf(doc, without).filter((line) => line?.length);

    let own = write('mine');
    const other = write('others').doc;
    const both = withBoth(base, own.doc, other)!;
    expect(wordsOf(both, 'others')).toEqual(wordsOf(own.doc, 'others'));
    expect(wordsOf(both, 'mine')).toEqual(wordsOf(other, 'mine'));
    const tr = own.tr.setMeta('addToHistory', false);
    takeIn(tr, both, own);
    own = own.apply(tr);
    expect(own.selection.$head.nodeBefore?.text).toMatch(/mine\d\.?$/);
    const apply = (undoing: Transaction) => {
      own = own.apply(undoing);
    };
    while (undo(own, apply));
    expect(wordsOf(own.doc, '-')).toEqual(wordsOf(other, '-'));
  },
);
