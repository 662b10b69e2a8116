import { Extension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';
import { Decoration, DecorationSet } from '@tiptap/pm/view';

const TOKEN = /\[\[[\w-]+\]\]/g;

/** Shows where `[[Key]]` tokens stand; exports put the placeholders' values there. */
export const PlaceholderTokens = Extension.create({
  name: 'placeholderTokens',
  addProseMirrorPlugins: () => [
    new Plugin({ props: { decorations: ({ doc }) => DecorationSet.create(doc, tokensIn(doc)) } }),
  ],
});

function tokensIn(doc: Node): Decoration[] {
  const found: Decoration[] = [];
  doc.descendants((node, start) => {
    for (const { 0: token, index } of node.text?.matchAll(TOKEN) ?? [])
      found.push(Decoration.inline(start + index, start + index + token.length, { class: 'vl-token' }));
  });
  return found;
}
