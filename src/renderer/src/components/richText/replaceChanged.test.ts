import { getSchema } from '@tiptap/core';
import { history, undo } from '@tiptap/pm/history';
import type { Node } from '@tiptap/pm/model';
import { EditorState, type Transaction } from '@tiptap/pm/state';
import { expect, test } from 'vitest';
import { extensions } from './extensions';
import { replaceChanged } from './replaceChanged';
import { takeIn } from './takeIn';

const schema = getSchema(extensions);
const text = (words: string, href?: string) =>
  schema.text(words, href ? [schema.marks.link!.create({ href })] : []);
const steps = (first: string, between: string, last: string): Node =>
  schema.node('doc', null, [
    schema.node('paragraph', null, [
      text('Go to '),
      text(`step ${first}`, 'step:a'),
      text(between),
      text(`step ${last}`, 'step:b'),
    ]),
  ]);

test('undo brings back what stood between two numbers that changed since', () => {
  let state = EditorState.create({ doc: steps('9', ' or, if it is late, ', '10'), plugins: [history()] });
  const apply = (tr: Transaction) => {
    state = state.apply(tr);
  };
  const at = state.doc.textContent.indexOf(', if') + 1;
  apply(state.tr.delete(at, at + ', if it is late,'.length));
  expect(state.doc.eq(steps('9', ' or ', '10'))).toBe(true);
  const renumbered = state.tr.setMeta('addToHistory', false);
  replaceChanged(renumbered, steps('10', ' or ', '11'));
  apply(renumbered);
  expect(state.doc.eq(steps('10', ' or ', '11'))).toBe(true);
  undo(state, apply);
  expect(state.doc.eq(steps('10', ' or, if it is late, ', '11'))).toBe(true);
});

test.each([
  ['先关闭阀门然后离开', 3, '红色', '请关闭阀门然后回家', '请关闭阀门然后回家'],
  ['先按OK再关闭阀门然后离开', 7, '红色', '先按OK再关闭红色阀门然后回家', '先按OK再关闭阀门然后回家'],
  [
    'Close the cover.',
    16,
    ' Be quick.',
    'Close the cover. Be quick. Wear gloves.',
    'Close the cover. Wear gloves.',
  ],
  [
    'Close the cover.',
    15,
    ' and lid',
    'Shut the cover and lid. Wear gloves.',
    'Shut the cover. Wear gloves.',
  ],
  ['Go slowly.', 9, ' and gently', 'Go slowly and gently!', 'Go slowly!'],
])('undo takes back what was typed and no more: %s', (before, at, typed, next, undone) => {
  const line = (words: string) => schema.node('doc', null, [schema.node('paragraph', null, [text(words)])]);
  let state = EditorState.create({ doc: line(before), plugins: [history()] });
  const apply = (tr: Transaction) => {
    state = state.apply(tr);
  };
  apply(state.tr.insertText(typed, at + 1));
  const changed = state.tr.setMeta('addToHistory', false);
  replaceChanged(changed, line(next));
  apply(changed);
  undo(state, apply);
  expect(state.doc.textContent).toBe(undone);
});

test.each(Array.from({ length: 300 }, (_, at) => at + 1))(
  'each place stays in its word, and undo takes back only its own, while others change the text (seed %i)',
  (seed) => {
    let random = seed * 7919;
    const below = (limit: number) => {
      random = (random * 48_271) % 2_147_483_647;
      return random % limit;
    };
    type Word = { text: string; isBold: boolean };
    const line = (words: Word[]) => {
      const texts = words.map(({ text, isBold }, at) =>
        schema.text(`${at ? ' ' : ''}${text}`, isBold ? [schema.marks.bold!.create()] : []),
      );
      texts.push(schema.text('.'));
      return schema.node('paragraph', null, texts);
    };
    const inDoc = ([first, second, ...others]: Word[][]) => {
      const items = others.map((words) => schema.node('listItem', null, [line(words)]));
      return schema.node('doc', null, [line(first!), line(second!), schema.node('bulletList', null, items)]);
    };
    let count = 0;
    const word = () => ({ text: `w${count++}`, isBold: below(5) === 0 });
    const lines = Array.from({ length: 3 + below(3) }, () => Array.from({ length: 3 + below(4) }, word));

    const old = (words: Word[]) =>
      words.map((each, at) => (at % 3 ? { ...each, text: `old${each.text}` } : each));
    let state = EditorState.create({ doc: inDoc(lines.map(old)), plugins: [history()] });
    const change = (next: Node, addToHistory: boolean) => {
      const tr = state.tr.setMeta('addToHistory', addToHistory);
      if (addToHistory) replaceChanged(tr, next);
      else takeIn(tr, next, state);
      state = state.apply(tr);
      expect(state.doc.eq(next)).toBe(true);
      return tr.mapping;
    };
    change(inDoc(lines), true);

    const before = state.doc;
    const changed = structuredClone(lines);
    const touched = new Set<string>();
    const added: Word[][] = [];
    for (let edits = 1 + below(4); edits > 0; edits--) {
      const words = changed[below(changed.length)]!;
      const at = below(words.length);
      const kind = below(4);
      if (kind === 0) words.splice(at, 0, word());
      else if (kind === 1) {
        added.push([word(), word()]);
        changed.splice(2 + below(changed.length - 1), 0, added.at(-1)!);
      } else {
        touched.add(words[at]!.text);
        words[at] = kind === 2 ? word() : { ...words[at]!, isBold: !words[at]!.isBold };
      }
    }
    const mapping = change(inDoc(changed), false);

    const placeIn = (doc: Node, wanted: string) => {
      let place = -1;
      doc.descendants((node, at) => {
        const found = node.isText ? node.text!.search(new RegExp(`\\b${wanted}\\b`)) : -1;
        if (found >= 0) place = at + found;
      });
      return place;
    };
    const kept = lines.flat().flatMap(({ text }) => (touched.has(text) ? [] : text));
    const inside = (doc: Node) => kept.map((text) => placeIn(doc, text) + 1);
    expect(inside(before).map((place) => mapping.map(place))).toEqual(inside(state.doc));

    undo(state, (tr) => {
      state = state.apply(tr);
    });
    const texts = added.flat().map(({ text }) => text);
    expect(texts.filter((text) => placeIn(state.doc, text) < 0)).toEqual([]);
    // What others replaced since is theirs, with the words that were rewritten together with it.
    const untouched = lines.filter((words) => words.every(({ text }) => !touched.has(text)));
    const rewritten = untouched.flatMap((words) => words.filter((_, at) => at % 3));
    const left = rewritten.filter(({ text }) => placeIn(state.doc, text) >= 0);
    expect(left).toEqual([]);
  },
);
