import { OPS, type PDFDocumentProxy, type PDFPageProxy } from 'pdfjs-dist';

export type Operators = Awaited<ReturnType<PDFPageProxy['getOperatorList']>>;
export type Layers = Awaited<ReturnType<PDFDocumentProxy['getOptionalContentConfig']>>;

/** Where a tag begins or ends: after how many letters of the page. */
interface Mark {
  letters: number;
}

interface Tag extends Mark {
  name: string;
  isHidden: boolean;
}

const BEGINS = [OPS.beginMarkedContent, OPS.beginMarkedContentProps];

export const beginsTag = (fn: number) => BEGINS.includes(fn);

/** The same for a ligature and its letters. */
export const countLetters = (text: string) => text.normalize('NFKD').replace(/\s/g, '').length;

/**
 * What the tags of a page tell of its text. PDF.js gives the text apart from the operators that paint it, and
 * without their layers, so that letters are counted to find it again.
 */
export function readTags({ fnArray, argsArray }: Operators, layers: Layers) {
  const marks = new Set<Mark>();
  const open: Tag[] = [];
  /** Whether each letter belongs to a layer that is switched off. */
  const hiddenLetters: boolean[] = [];
  /** The letters before which a dot is drawn: browsers tag it as a label, but one without text. */
  const bullets = new Set<number>();
  const isHidden = fnArray.map((fn, at) => {
    const args = argsArray[at];
    const last = open.at(-1);
    const letters = hiddenLetters.length;
    if (beginsTag(fn)) {
      const isOff = args?.[0] === 'OC' && !layers.isVisible(args[1]);
      const tag = { letters, name: args?.[0], isHidden: isOff || !!last?.isHidden };
      open.push(tag);
      marks.add(tag);
    }
    if (fn === OPS.endMarkedContent && last) {
      open.pop();
      if (last.name === 'Lbl' && last.letters === letters) bullets.add(letters);
      // PDF.js puts tags of its own around a picture or form with a layer. Only these end with arguments.
      if (args) marks.delete(last);
      else marks.add({ letters });
    }
    if (fn === OPS.showText) {
      const text = args[0].map((glyph: { unicode?: string }) => glyph.unicode ?? '').join('');
      hiddenLetters.push(...Array(countLetters(text)).fill(!!last?.isHidden));
    }
    return !!open.at(-1)?.isHidden;
  });
  return { marks: [...marks], isHidden, hiddenLetters, bullets };
}

export type Tags = ReturnType<typeof readTags>;
