import { getSchema } from '@tiptap/core';
import { splitBlock } from '@tiptap/pm/commands';
import { closeHistory, history, redo, undo } from '@tiptap/pm/history';
import type { Node } from '@tiptap/pm/model';
import { splitListItem } from '@tiptap/pm/schema-list';
import { EditorState, TextSelection, type Transaction } from '@tiptap/pm/state';
import { expect, test } from 'vitest';
import { picker } from '../../../../../test/support/cloudService/unsteady';
import { extensions } from './extensions';
import { takeIn } from './takeIn';

const schema = getSchema(extensions);
const { paragraph, listItem, bulletList } = schema.nodes;
const line = (words: string) => paragraph!.create(null, schema.text(words));
const list = (...lines: string[]) =>
  bulletList!.create(
    null,
    lines.map((words) => listItem!.create(null, line(words))),
  );

function linesOf(doc: Node): string[] {
  const lines: string[] = [];
  doc.descendants((node) => void (node.isTextblock && lines.push(node.textContent)));
  return lines;
}

/** The edges of all words that match, as places in the document. */
function edgesOf(doc: Node, words: RegExp): { from: number; to: number }[] {
  const edges: { from: number; to: number }[] = [];
  doc.descendants((node, at) => {
    for (const { index, 0: word } of node.text?.matchAll(words) ?? [])
      edges.push({ from: at + index, to: at + index + word.length });
  });
  return edges;
}

test.each(Array.from({ length: 400 }, (_, at) => at + 1))(
  'undo, redo and the cursor keep to what was typed when others wrote beside it (seed %i)',
  (seed) => {
    const pick = picker(seed);
    let count = 0;
    const words = (name: string) =>
      pick([1, 2, 3].map((length) => Array(length).fill(name)))
        .map((each) => `${each}${count++}`)
        .join(' ');
    const old = () => words('old');
    let state = EditorState.create({
      doc: schema.node('doc', null, [line(old()), line(old()), list(old(), old())]),
      plugins: [history()],
    });
    const apply = (tr: Transaction) => {
      state = state.apply(tr);
    };

    /** Writes words or a line beside an old word, with the keys that a person would press. */
    function write(name: string): void {
      const { from, to } = pick(edgesOf(state.doc, /old\d+/g));
      const isBefore = pick([true, false]);
      const put = (place: number) => apply(state.tr.setSelection(TextSelection.create(state.doc, place)));
      const type = (text: string) => {
        for (const letters of text.match(/.{1,3}/g)!)
          apply(pick([closeHistory, (tr: Transaction) => tr])(state.tr).insertText(letters));
      };
      put(isBefore ? from : to);
      const { parent, parentOffset } = state.selection.$head;
      const isEdge = parentOffset === (isBefore ? 0 : parent.content.size);
      if (isEdge && pick([true, false])) {
        splitListItem(listItem!)(state, apply) || splitBlock(state, apply);
        if (isBefore) put(from);
        type(words(name));
      } else type(isBefore ? `${words(name)} ` : ` ${words(name)}`);
    }

    write('mine');
    if (pick([true, false])) write('mine');
    const mine = state;
    const addsList = pick([true, false, false, false]);
    if (addsList) {
      const $place = state.doc.resolve(pick(edgesOf(state.doc, /old\d+/g)).to);
      apply(state.tr.insert($place.after(), list(words('others'))));
    } else write('others');
    const next = state.doc;
    state = mine;

    const cursor = pick(edgesOf(mine.doc, /\w+/g));
    apply(state.tr.setSelection(TextSelection.create(mine.doc, cursor.to)));
    const tr = state.tr.setMeta('addToHistory', false);
    takeIn(tr, next, state);
    apply(tr);
    expect(state.doc.eq(next)).toBe(true);
    const word = mine.doc.textBetween(cursor.from, cursor.to);
    expect(next.textBetween(tr.mapping.map(cursor.from, 1), tr.mapping.map(cursor.to, -1))).toBe(word);
    expect(next.textBetween(state.selection.head - word.length, state.selection.head)).toBe(word);

    while (undo(state, apply));
    const left = linesOf(next).map((text) => text.replace(/mine\d+ | ?mine\d+/g, ''));
    // The line break before a list from elsewhere stays.
    expect(linesOf(state.doc).filter((text) => text || !addsList)).toEqual(left.filter(Boolean));
    while (redo(state, apply));
    expect(state.doc.eq(next)).toBe(true);
  },
);
