import { getSchema } from '@tiptap/core';
import { joinBackward, splitBlock } from '@tiptap/pm/commands';
import { closeHistory, history, redo, undo } from '@tiptap/pm/history';
import type { Node } from '@tiptap/pm/model';
import { liftListItem, sinkListItem, splitListItem, wrapInList } from '@tiptap/pm/schema-list';
import { EditorState, TextSelection, type Transaction } from '@tiptap/pm/state';
import { expect, test } from 'vitest';
import { type Pick, picker } from '../../../../../test/support/cloudService/unsteady';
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

const WORD = /[a-z]+\d+\.?/g;

/** The edges of all words that match, as places in the document. */
function edgesOf(doc: Node, words: RegExp): { from: number; to: number }[] {
  const edges: { from: number; to: number }[] = [];
  doc.descendants((node, at) => {
    for (const { index, 0: word } of node.text?.matchAll(words) ?? [])
      edges.push({ from: at + index, to: at + index + word.length });
  });
  return edges;
}

class Writer {
  state: EditorState;
  constructor(
    private readonly pick: Pick,
    private readonly words: () => string,
    doc: Node,
  ) {
    this.state = EditorState.create({ doc, plugins: [history()] });
  }

  apply = (tr: Transaction) => {
    this.state = this.state.apply(tr);
  };

  put(place: number): void {
    this.apply(this.state.tr.setSelection(TextSelection.create(this.state.doc, place)));
  }

  /** Writes words or a line beside an old word, with the keys that a person would press. */
  write(): void {
    const { from, to } = this.pick(edgesOf(this.state.doc, /old\d+\.?/g));
    const isBefore = this.pick([true, false]);
    const type = (text: string) => {
      for (const letters of text.match(/.{1,3}/g)!)
        this.apply(this.pick([closeHistory, (tr: Transaction) => tr])(this.state.tr).insertText(letters));
    };
    this.put(isBefore ? from : to);
    const { parent, parentOffset } = this.state.selection.$head;
    const isEdge = parentOffset === (isBefore ? 0 : parent.content.size);
    if (isEdge && this.pick([true, false])) {
      splitListItem(listItem!)(this.state, this.apply) || splitBlock(this.state, this.apply);
      if (isBefore) this.put(from);
      type(this.words());
    } else type(isBefore ? `${this.words()} ` : ` ${this.words()}`);
  }

  /** The cursor stands behind one of the words meanwhile, and behind the same one afterwards. */
  takeIn(next: Node): void {
    const before = this.state.doc;
    const cursor = this.pick(edgesOf(before, WORD));
    const word = before.textBetween(cursor.from, cursor.to);
    this.put(cursor.to);
    const tr = this.state.tr.setMeta('addToHistory', false);
    takeIn(tr, next, this.state);
    this.apply(tr);
    expect(this.state.doc.eq(next)).toBe(true);
    const { head } = this.state.selection;
    if (edgesOf(next, WORD).some(({ from, to }) => next.textBetween(from, to) === word))
      expect(next.textBetween(head - word.length, head)).toBe(word);
  }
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
    const writer = new Writer(
      pick,
      () => words(name),
      schema.node('doc', null, [line(old()), line(old()), list(old(), old())]),
    );
    let name = 'mine';
    writer.write();
    if (pick([true, false])) writer.write();
    const mine = writer.state;
    const addsList = pick([true, false, false, false]);
    name = 'others';
    if (addsList) {
      const $place = mine.doc.resolve(pick(edgesOf(mine.doc, /old\d+\.?/g)).to);
      writer.apply(mine.tr.insert($place.after(), list(words(name))));
    } else writer.write();
    const next = writer.state.doc;
    writer.state = mine;
    writer.takeIn(next);

    while (undo(writer.state, writer.apply));
    const left = linesOf(next).map((text) => text.replace(/mine\d+ | ?mine\d+/g, ''));
    // The line break before a list from elsewhere stays.
    expect(linesOf(writer.state.doc).filter((text) => text || !addsList)).toEqual(left.filter(Boolean));
    while (redo(writer.state, writer.apply));
    expect(writer.state.doc.eq(next)).toBe(true);
  },
);

/** What the other one does to a word or its line. */
const edits = {
  deleteWord: (writer: Writer, from: number, to: number) => writer.apply(writer.state.tr.delete(from, to)),
  deleteLine({ state, apply }: Writer) {
    const { $head } = state.selection;
    const depth = $head.depth > 1 && $head.node(-1).childCount === 1 ? $head.depth - 1 : $head.depth;
    if ($head.node(depth - 1).childCount > 1 && !/mine/.test($head.parent.textContent))
      apply(state.tr.delete($head.before(depth), $head.after(depth)));
  },
  join: ({ state, apply }: Writer) => joinBackward(state, apply),
  indent: ({ state, apply }: Writer) => sinkListItem(listItem!)(state, apply),
  lift: ({ state, apply }: Writer) => liftListItem(listItem!)(state, apply),
  makeList: ({ state, apply }: Writer) => wrapInList(bulletList!)(state, apply),
  undoAll(writer: Writer) {
    while (undo(writer.state, writer.apply));
  },
};

test.each(Array.from({ length: 600 }, (_, at) => at + 1))(
  'others may write, delete, join and indent again and again beside what was typed (seed %i)',
  (seed) => {
    const pick = picker(seed);
    let count = 0;
    const words = (name: string) => () =>
      Array.from({ length: pick([1, 2, 3]) }, () => `${name}${count++}.`).join(' ');
    const old = words('old');
    const doc = schema.node('doc', null, [line(old()), line(old()), list(old(), old(), old()), line(old())]);
    const [me, other] = [new Writer(pick, words('mine'), doc), new Writer(pick, words('others'), doc)];
    let hasJoined = false;
    for (let rounds = pick([1, 2, 3, 4]); rounds > 0; rounds--) {
      if (pick([true, true, false])) me.write();
      other.takeIn(me.state.doc);
      for (let actions = pick([1, 2]); actions > 0; actions--) {
        const { from, to } = pick(edgesOf(other.state.doc, /(old|others)\d+\./g));
        const edit = pick([null, ...Object.values(edits)]);
        if (edit === edits.deleteWord) other.put(from);
        else other.put(other.state.doc.resolve(from).start());
        hasJoined ||= edit === edits.join;
        if (edit) edit(other, from, to);
        else other.write();
      }
      me.takeIn(other.state.doc);
    }

    const next = me.state.doc;
    while (undo(me.state, me.apply));
    const withoutMine = (doc: Node) =>
      linesOf(doc)
        .map((text) =>
          text
            .replace(/ *(mine\d+\. *)+/g, ' ')
            .replace(/ +/g, ' ')
            .trim(),
        )
        .filter(Boolean);
    const [undone, left] = [me.state.doc, next].map(withoutMine);
    // Undo takes back a line break, while another one was taken out elsewhere.
    if (hasJoined) expect(undone!.join('').replaceAll(' ', '')).toBe(left!.join('').replaceAll(' ', ''));
    else expect(undone).toEqual(left);
    expect(me.state.doc.textContent).not.toMatch(/mine/);
    while (redo(me.state, me.apply));
    expect(me.state.doc.eq(next)).toBe(true);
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
