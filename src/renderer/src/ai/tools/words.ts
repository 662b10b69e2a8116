import type { Node, ResolvedPos } from '@tiptap/pm/model';

export const words = new Intl.Segmenter(undefined, { granularity: 'word' });

/** A paragraph's text, in which every place has the same offset as in the paragraph. */
export const textOf = (parent: Node) => parent.textBetween(0, parent.content.size, null, '\n');

export function isInWord({ parent, parentOffset }: ResolvedPos): boolean {
  if (!parent.isTextblock) return false;
  // Whoever types "e-mail" takes it for one word, as the segmenter does "e_mail".
  const word = words.segment(textOf(parent).replaceAll('-', '_')).containing(parentOffset);
  return word?.isWordLike === true && word.index < parentOffset;
}
