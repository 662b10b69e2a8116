import { linkedStep } from '@shared/stepLinks';
import { Extension, wrappingInputRule } from '@tiptap/core';
import { isAllowedUri, Link } from '@tiptap/extension-link';
import { OrderedList } from '@tiptap/extension-list';
import type { Node, ParseOptions } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';
import { StarterKit } from '@tiptap/starter-kit';
import { Literals } from './Literals';

/** Exports count every list from 1, so a list neither starts elsewhere nor has other numbers. */
const PlainOrderedList = OrderedList.extend({
  addAttributes: () => ({}),
  addInputRules() {
    return [wrappingInputRule({ find: /^1\.\s$/, type: this.type })];
  },
});

/** File names such as "setup.zip" are domain names too: only what is clearly an address becomes a link. */
const CLEARLY_ADDRESS = /^(?:https?:\/\/|www\.|mailto:|[^\s/:]+@)/i;

/** Whether a link may have this address, however it came into the text. */
export function mayLink(address: string): boolean {
  return linkedStep(address) !== null || Boolean(isAllowedUri(address));
}

/** A link is its address and nothing else, and ends where its text ends. */
const PlainLink = Link.extend({
  inclusive: false,
  addAttributes: () => ({ href: { default: null } }),
}).configure({
  HTMLAttributes: { target: null, rel: null, class: null },
  openOnClick: false,
  defaultProtocol: 'https',
  isAllowedUri: mayLink,
  shouldAutoLink: (address) => CLEARLY_ADDRESS.test(address),
});

/** Marks the empty document, which shows a hint. */
const EmptyMark = Extension.create({
  name: 'emptyMark',
  addProseMirrorPlugins: () => [
    new Plugin({ props: { attributes: ({ doc }) => ({ 'data-empty': isEmpty(doc) ? 'true' : 'false' }) } }),
  ],
});

export function isEmpty(doc: Node): boolean {
  return doc.childCount === 1 && doc.firstChild?.type.name === 'paragraph' && doc.firstChild.childCount === 0;
}

/** What a description may hold: all that it writes is part of the stored rich text. */
export const extensions = [
  StarterKit.configure({
    heading: false,
    codeBlock: false,
    horizontalRule: false,
    link: false,
    orderedList: false,
    // It would add a paragraph below every list.
    trailingNode: false,
    dropcursor: false,
    gapcursor: false,
  }),
  PlainOrderedList,
  PlainLink,
  Literals,
  EmptyMark,
];

/**
 * Blanks that were typed stay: undo would miss them, and a text could not be typed back to the stored one. The editor writes
 * no line feeds: in a text that has some they stand for nothing, as do the blanks around them.
 */
export const parseOptions = (html: string): ParseOptions => ({ preserveWhitespace: !html.includes('\n') });
