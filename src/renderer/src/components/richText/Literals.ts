import { Extension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';
import { Decoration, DecorationSet } from '@tiptap/pm/view';

/** Exports put the placeholders' values where such tokens stand. */
const TOKEN = /\[\[[\w-]+\]\]/g;
const ADDRESS = /\b(?:https?:\/\/|www\.)\S+/g;

/** Shows placeholder tokens, and keeps the spell checker off what is no prose. */
export const Literals = Extension.create({
  name: 'literals',
  addProseMirrorPlugins: () => [
    new Plugin({ props: { decorations: ({ doc }) => DecorationSet.create(doc, literalsIn(doc)) } }),
  ],
});

function literalsIn(doc: Node): Decoration[] {
  const found: Decoration[] = [];
  doc.descendants(({ text = '' }, start) => {
    const mark = (pattern: RegExp, attributes: Record<string, string>) => {
      for (const { 0: literal, index } of text.matchAll(pattern))
        found.push(Decoration.inline(start + index, start + index + literal.length, attributes));
    };
    mark(TOKEN, { class: 'vl-token', spellcheck: 'false' });
    mark(ADDRESS, { spellcheck: 'false' });
  });
  return found;
}
