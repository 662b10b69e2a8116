// OCR misreads small bitmap fonts, but their letters are always the same pixels, so they can be read exactly.
import type { RecognizedLine, RecognizedWord } from '../types';
import type { BitmapFont } from './bitmapFonts';

/** Fewer different letters and digits in a row may be a pattern, or text of another line seen in part. */
const FEWEST_LETTERS = 4;

interface Picture {
  width: number;
  height: number;
  grey: Uint8Array;
}

function hashOf(columns: ArrayLike<number>, from: number, count: number): number {
  let hash = 0;
  for (let at = from; at < from + count; at++) hash = (Math.imul(hash, 0x9e3779b1) + columns[at]!) | 0;
  return hash >> 2;
}

/** The lines that stand in the picture in this font. Glyphs are compared by their edges, whatever the colours. */
export function bitmapLines({ width, height, grey }: Picture, font: BitmapFont): RecognizedLine[] {
  const mask = (1 << (font.height - 1)) - 1;
  const edgesOf = (glyph: number[]) => glyph.map((column) => (column ^ (column >> 1)) & mask);
  const chars = new Map(
    [...font.glyphs].map(([char, glyph]) => [hashOf(edgesOf(glyph), 0, font.width), char]),
  );
  const columns = new Int32Array(width);
  const lines: RecognizedLine[] = [];
  for (let bottom = 1; bottom < height; bottom++) {
    for (let x = 0, at = bottom * width; x < width; x++, at++) {
      columns[x] = ((columns[x]! << 1) | Number(grey[at] !== grey[at - width])) & mask;
    }
    for (let left = 0; left < font.width; left++) {
      let cells = '';
      let found = 0;
      for (let x = left; x + font.width <= width; x += font.width) {
        const hash = hashOf(columns, x, font.width);
        const char = hash === 0 ? undefined : chars.get(hash);
        if (!char) continue;
        cells = cells.padEnd((x - left) / font.width) + char;
        found++;
      }
      if (found >= FEWEST_LETTERS) lines.push(...linesIn(cells, left, bottom + 1 - font.height, font));
    }
  }
  return lines;
}

function linesIn(cells: string, left: number, top: number, font: BitmapFont): RecognizedLine[] {
  return Array.from(cells.matchAll(/\S+(?: \S+)*/g))
    .filter(([text]) => new Set(text.match(/[a-z\d]/gi)).size >= FEWEST_LETTERS)
    .map(({ 0: text, index: start }) => ({
      text,
      words: Array.from(text.matchAll(/\S+/g), ({ 0: word, index }) =>
        wordAt(word, left + (start + index) * font.width, top, font),
      ),
    }));
}

function wordAt(text: string, x: number, top: number, { width, height, glyphs }: BitmapFont): RecognizedWord {
  const rows = [...text].flatMap((char) => glyphs.get(char)!).reduce((all, column) => all | column);
  const above = Math.clz32(rows) - (32 - height);
  const below = 31 - Math.clz32(rows & -rows);
  return { text, x, y: top + above, width: text.length * width, height: height - above - below };
}
