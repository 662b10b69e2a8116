import { getSchema } from '@tiptap/core';
import { history, undo } from '@tiptap/pm/history';
import type { Node } from '@tiptap/pm/model';
import { EditorState, type Transaction } from '@tiptap/pm/state';
import { expect, test } from 'vitest';
import { extensions } from './extensions';
import { replaceChanged } from './replaceChanged';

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

test.each(Array.from({ length: 300 }, (_, at) => at + 1))(
  'each place stays in its word while others change around it (seed %i)',
  (seed) => {
    let random = seed * 7919;
    const below = (limit: number) => {
      random = (random * 48_271) % 2_147_483_647;
      return random % limit;
    };
    const bold = schema.marks.bold!.create();
    const line = (words: [string, boolean][]) =>
      schema.node(
        'paragraph',
        null,
        words.map(([word, isBold]) => schema.text(`${word} `, isBold ? [bold] : [])),
      );
    const inDoc = (lines: [string, boolean][][]) => {
      const list = schema.node(
        'bulletList',
        null,
        lines.slice(2).map((words) => schema.node('listItem', null, [line(words)])),
      );
      return schema.node('doc', null, [...lines.slice(0, 2).map(line), list]);
    };
    let count = 0;
    const word = (): [string, boolean] => [`w${count++}`, below(5) === 0];
    const lines = Array.from({ length: 3 + below(3) }, () => Array.from({ length: 3 + below(4) }, word));
    const before = inDoc(lines);

    const changed = structuredClone(lines);
    const touched = new Set<string>();
    for (let edits = 1 + below(4); edits > 0; edits--) {
      const words = changed[below(changed.length)]!;
      const at = below(words.length);
      const kind = below(4);
      if (kind === 0) words.splice(at, 0, word());
      else if (kind === 1) changed.splice(2 + below(changed.length - 1), 0, [word(), word()]);
      else {
        touched.add(words[at]![0]);
        words[at] = kind === 2 ? word() : [words[at]![0], !words[at]![1]];
      }
    }
    const after = inDoc(changed);
    const { tr } = EditorState.create({ doc: before });
    replaceChanged(tr, after);
    expect(tr.doc.eq(after)).toBe(true);

    const placeOf = (doc: Node, wanted: string) => {
      let place = -1;
      doc.descendants((node, at) => {
        const found = node.isText ? ` ${node.text}`.indexOf(` ${wanted} `) : -1;
        if (found >= 0) place = at + found;
      });
      return place;
    };
    const kept = lines.flatMap((words) => words.map(([name]) => name)).filter((name) => !touched.has(name));
    const places = (doc: Node) => kept.map((name) => placeOf(doc, name) + 1);
    expect(places(before).map((place) => tr.mapping.map(place))).toEqual(places(after));
  },
);
