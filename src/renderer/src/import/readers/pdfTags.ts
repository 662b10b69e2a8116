import { OPS, type PDFDocumentProxy, type PDFPageProxy } from 'pdfjs-dist';

export type Operators = Awaited<ReturnType<PDFPageProxy['getOperatorList']>>;
export type Layers = Awaited<ReturnType<PDFDocumentProxy['getOptionalContentConfig']>>;

/** Marks a part of a page, such as a list item or what belongs to a layer. */
export interface Tag {
  name: string;
  /** Its layer, or that of a tag around it, is switched off. */
  isHidden: boolean;
}

const BEGINS = [OPS.beginMarkedContent, OPS.beginMarkedContentProps];

export const beginsTag = (fn: number) => BEGINS.includes(fn);

/** The tags of a page's text in their order, and for each operator whether what it paints is hidden. */
export function readTags({ fnArray, argsArray }: Operators, layers: Layers) {
  const tags = new Set<Tag>();
  const open: Tag[] = [];
  const isHidden = fnArray.map((fn, at) => {
    const args = argsArray[at];
    const last = open.at(-1);
    if (beginsTag(fn)) {
      const isOff = args?.[0] === 'OC' && !layers.isVisible(args[1]);
      const tag = { name: args?.[0], isHidden: isOff || !!last?.isHidden };
      open.push(tag);
      tags.add(tag);
    }
    if (fn === OPS.endMarkedContent) {
      open.pop();
      // PDF.js puts tags of its own around a picture or form with a layer. Only these end with arguments.
      if (last && args) tags.delete(last);
    }
    return !!open.at(-1)?.isHidden;
  });
  return { tags: [...tags], isHidden };
}
