import { getSchema } from '@tiptap/core';
import { deleteSelection, joinBackward, joinForward, splitBlock } from '@tiptap/pm/commands';
import { closeHistory, history, redo, undo } from '@tiptap/pm/history';
import type { Node } from '@tiptap/pm/model';
import { liftListItem, sinkListItem, splitListItem, wrapInList } from '@tiptap/pm/schema-list';
import { type Command, EditorState, Selection, TextSelection, type Transaction } from '@tiptap/pm/state';
import { expect, test } from 'vitest';
import { picker } from '../../../../../test/support/cloudService/unsteady';
import { extensions } from './extensions';
import { takeIn } from './takeIn';

const schema = getSchema(extensions);
const { paragraph, listItem, bulletList } = schema.nodes;
const line = (words: string) => paragraph!.create(null, words ? schema.text(words) : []);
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

test.each(['o1 A o2 o3', 'o1 o2 A o3', 'A o1 o2', 'o1 / A o2 o3'])(
  'a selected word stays selected alone in “%s”',
  (text) => {
    const docOf = (words: string) => schema.node('doc', null, words.split(' / ').map(line));
    const doc = docOf('o1 o2 o3');
    for (const [anchor, head] of [
      [4, 6],
      [6, 4],
    ] as const) {
      const state = EditorState.create({ doc, selection: TextSelection.create(doc, anchor, head) });
      const { tr } = state;
      takeIn(tr, docOf(text), state);
      const { from, to } = tr.selection;
      expect(tr.doc.textBetween(from, to)).toBe('o2');
      expect(tr.selection.anchor < tr.selection.head).toBe(anchor < head);
    }
  },
);

test.each(['It helps you a lot.', 'It helps you!', 'It helps you', 'It helps us.'])(
  'the cursor stays in its line when others make it “%s” and add one below',
  (text) => {
    const doc = schema.node('doc', null, [line('It helps you.')]);
    const state = EditorState.create({ doc, selection: Selection.atEnd(doc) });
    const { tr } = state;
    takeIn(tr, schema.node('doc', null, [line(text), line('Then go on.')]), state);
    expect(tr.selection.$head.parent.textContent).toBe(text);
    expect(tr.selection.$head.parentOffset).toBe(text.length);
  },
);

test.each([
  ['a paragraph', (...lines: string[]) => schema.node('doc', null, lines.map(line)), splitBlock],
  [
    'a list item',
    (...lines: string[]) => schema.node('doc', null, [list(...lines)]),
    splitListItem(listItem!),
  ],
])('undo takes back %s once one from elsewhere has come before it and gone again', (_, docOf, split) => {
  let state = EditorState.create({ doc: docOf('o1 o2'), plugins: [history()] });
  const apply = (tr: Transaction) => {
    state = state.apply(tr);
  };
  const takeInNow = (doc: Node) => {
    const tr = state.tr.setMeta('addToHistory', false);
    takeIn(tr, doc, state);
    apply(tr);
    expect(state.doc.eq(doc)).toBe(true);
  };
  apply(state.tr.setSelection(TextSelection.atEnd(state.doc)));
  split(state, apply);
  apply(state.tr.insertText('mine'));
  takeInNow(docOf('o1 o2', 'other', 'mine'));
  takeInNow(docOf('o1 o2', 'mine'));
  undo(state, apply);
  expect(state.doc.eq(docOf('o1 o2'))).toBe(true);
});

const docOf = (...blocks: Node[]) => schema.node('doc', null, blocks);

test.each([
  [
    'a sentence before which others pressed Enter',
    docOf(line('o1')),
    ' mine',
    [docOf(line('o1 '), line('mine'))],
    'o1 ',
  ],
  [
    'one before which they also wrote',
    docOf(line('o1')),
    ' mine',
    [docOf(line('o1 others'), line('mine'))],
    'o1 others',
  ],
  [
    'a line at whose start they wrote',
    docOf(line('o1')),
    '\nmine',
    [docOf(line('o1'), line('others mine'))],
    'o1/others ',
  ],
  [
    'a list item before which they took theirs away',
    docOf(list('o1', 'others')),
    '\nmine',
    [
      docOf(list('o1', '', 'mine')),
      docOf(list('o1'), line(''), list('mine')),
      docOf(list('o1'), list('mine')),
    ],
    'o1',
  ],
  [
    'a deletion where they pressed Enter',
    docOf(line('o1 cut o2')),
    '',
    [docOf(line('o1 '), line('o2'))],
    'o1 /cut o2',
  ],
])('undo takes back %s', (_, start, typed, arrivals, left) => {
  let state = EditorState.create({ doc: start, selection: Selection.atEnd(start), plugins: [history()] });
  const apply = (tr: Transaction) => {
    state = state.apply(tr);
  };
  for (const { from, to } of edgesOf(start, /cut /g)) apply(state.tr.delete(from, to));
  if (typed.startsWith('\n')) splitListItem(listItem!)(state, apply) || splitBlock(state, apply);
  apply(state.tr.insertText(typed.replace('\n', '')));
  for (const doc of arrivals) {
    const tr = state.tr.setMeta('addToHistory', false);
    takeIn(tr, doc, state);
    apply(tr);
    expect(state.doc.eq(doc)).toBe(true);
  }
  while (undo(state, apply));
  expect(linesOf(state.doc).filter(Boolean).join('/')).toBe(left);
  while (redo(state, apply));
  expect(state.doc.eq(arrivals.at(-1)!)).toBe(true);
});

test.each(Array.from({ length: 300 }, (_, at) => at + 1))(
  'undo leaves the words of the start after others split or joined lines beside what was typed or deleted (seed %i)',
  (seed) => {
    const pick = picker(seed);
    const lines = ['o1 o2 o3', 'o4', 'o5 o6'];
    const isList = pick([true, false]);
    const start = docOf(...(isList ? [list(...lines)] : lines.map(line)));
    let state = EditorState.create({ doc: start, plugins: [history()] });
    const apply = (tr: Transaction) => {
      state = state.apply(tr);
    };
    const own = pick(edgesOf(start, /o\d ?/g));
    apply(pick([state.tr.delete(own.from, own.to), state.tr.insertText(' mine ', own.to)]));
    const mine = state;

    const word = pick(edgesOf(state.doc, /o\d/g));
    const lineStart = state.doc.resolve(word.from).start();
    const place = pick([word.from, word.to, lineStart]);
    apply(state.tr.setSelection(TextSelection.create(state.doc, place)));
    const joins = !isList && place === lineStart && pick([true, false]) && joinBackward(state, apply);
    if (!joins) splitListItem(listItem!)(state, apply) || splitBlock(state, apply);
    const next = state.doc;
    state = mine;
    const tr = state.tr.setMeta('addToHistory', false);
    takeIn(tr, next, state);
    apply(tr);
    expect(state.doc.eq(next)).toBe(true);
    while (undo(state, apply));
    expect(state.doc.textContent.match(/\w\d|mine/g)).toEqual(start.textContent.match(/\w\d/g));
    while (redo(state, apply));
    expect(state.doc.eq(next)).toBe(true);
  },
);

test.each(Array.from({ length: 300 }, (_, at) => at + 1))(
  'undo takes back lines, lists and deleted stretches while a word changes elsewhere (seed %i)',
  (seed) => {
    const pick = picker(seed);
    const start = (number: string) =>
      schema.node('doc', null, [
        line(`step ${number} now`),
        line('o1 o2'),
        list('o3 o4', 'o5', 'o6 o7'),
        line('o8 o9'),
      ]);
    let state = EditorState.create({ doc: start('3'), plugins: [history()] });
    const apply = (tr: Transaction) => {
      state = state.apply(tr);
    };
    const edits: Command[] = [
      (state, apply) => splitListItem(listItem!)(state, apply) || splitBlock(state, apply),
      joinBackward,
      joinForward,
      wrapInList(bulletList!),
      sinkListItem(listItem!),
      liftListItem(listItem!),
      deleteSelection,
      (state, apply) => {
        apply?.(state.tr.insertText('mine'));
        return true;
      },
    ];
    for (let count = pick([1, 2, 3]); count > 0; count--) {
      const places = edgesOf(state.doc, /o\d|mine/g).flatMap(({ from, to }) => [from, to]);
      if (places.length === 0) break;
      const anchor = pick(places);
      const head = pick([anchor, pick(places)]);
      apply(closeHistory(state.tr).setSelection(TextSelection.create(state.doc, anchor, head)));
      pick(edits)(state, apply);
    }
    const edited = state.doc;
    const renumbered = (doc: Node) =>
      schema.nodeFromJSON(JSON.parse(JSON.stringify(doc.toJSON()).replace('step 3', 'step 2')));
    const tr = state.tr.setMeta('addToHistory', false);
    takeIn(tr, renumbered(edited), state);
    apply(tr);
    while (undo(state, apply));
    expect(state.doc.toString()).toBe(start('2').toString());
    while (redo(state, apply));
    expect(state.doc.eq(renumbered(edited))).toBe(true);
  },
);
