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
