// The lower edge of a window or of a page cuts a line in half. A person still reads it, and so does OCR once the mirror
// image of the upper half stands in for the lower one.
import type { PhysicalRect } from '../../types';
import type { RecognizedLine } from '../types';
import { lineOf, phrasesOf } from './phrases';
import { pictureOf, type ReadablePicture } from './readablePicture';

/** In pixels, like the other sizes. */
const SHORTEST_EDGE = 100;
const HALF_LINE = { least: 4, most: 40 };
const MARGIN = 14;
/** As a share of the half that shows. */
const MIRRORED = 0.8;

/** Less contrast is that of one surface. */
const OTHER_SURFACE = 3;
const LETTER = 40;
const FEWEST_STROKES = 6;
/** From the next one. The borders of cells are further apart. */
const FURTHEST_STROKE = 24;
/** Between two lines there are fewer, as a share of those at the edge. */
const BETWEEN_LINES = 0.1;
/** Of a whole line only letters such as "p" reach further down than the others. As a share of all strokes. */
const BELOW_LINE = 0.5;
/** A page has few edges. Where there seem to be more, they are rules that whole lines stand on. */
const MOST_EDGES = 6;

/** The dot of an address may be in the half that is missing, and looks like a blank then. */
const ADDRESS = /(?:[^\s@]+ )?[^\s@]+ ?[@©®]+ ?[^\s@:~$#%>]+?[ .,][A-Za-z]{2,6}(?!\w)/;
/**
 * So may the ellipsis that a narrow cell ends one with. A short word and a blank before the at sign make a mention, a number
 * after it the version of a package.
 */
const SHORTENED =
  /(?:^(?:[^\s@]+ )?[^\s@]+(?:(?<=\S{8}) )?|(?<=: )(?:[^\s@]+ )?[^\s@]+)[@©®]+(?!\d+\b)[^\s@:~$#%>]+(?: \w+)?$/;
const ADDRESSES = new RegExp(`${ADDRESS.source}|${SHORTENED.source}`, 'g');

type Picture = Pick<ReadablePicture, 'grey' | 'ink' | 'width' | 'height'>;

interface HalfLine extends PhysicalRect {
  /** The shade behind the letters. */
  paper: number;
}

interface CompletedLines {
  /** Only the lines that are cut off, whole and below each other. */
  picture: ReadablePicture;
  /** The addresses in a line of it, where the original shows them. */
  addressesIn(line: RecognizedLine): RecognizedLine[];
}

/** Nothing where no line is cut off. */
export async function completedLines(picture: Picture): Promise<CompletedLines | undefined> {
  const { grey, width } = picture;
  const halves = halfLines(picture);
  if (halves.length === 0) return undefined;
  let height = MARGIN;
  const placed = halves.map((half) => {
    const top = height;
    const bottom = top + half.height + Math.round(MIRRORED * half.height);
    height = bottom + MARGIN;
    return { half, top, bottom };
  });
  const sheet = Buffer.alloc(width * height, 255);
  for (const { half, top, bottom } of placed) {
    for (let y = top; y < bottom; y++) {
      const row = y - top < half.height ? y - top : 2 * half.height - 1 - (y - top);
      const from = (half.y + row) * width;
      for (let x = half.x; x < half.x + half.width; x++)
        sheet[y * width + x] = 255 - Math.abs(grey[from + x]! - half.paper);
    }
  }
  return {
    picture: await pictureOf(sheet, width, height),
    addressesIn({ text, words }) {
      const half = placed.find(({ bottom }) => words[0]!.y < bottom)?.half;
      if (!half) return [];
      const { y, height } = half;
      return phrasesOf({ text, words: words.map((word) => ({ ...word, y, height })) }).flatMap((phrase) =>
        Array.from(phrase.text.matchAll(ADDRESSES), ({ 0: match, index: start }) =>
          lineOf(phrase, { start, end: start + match.length, text: 'x@x.xx' }),
        ),
      );
    },
  };
}

function halfLines(picture: Picture): HalfLine[] {
  const { width, height } = picture;
  const found: HalfLine[] = [];
  for (let edge = HALF_LINE.least; edge <= height; edge++) {
    const runs = edge === height ? [{ x: 0, end: width }] : plainRuns(picture, edge);
    for (const { x, end } of runs) {
      const isSurface = (y: number, other: number) =>
        Math.abs(paperIn(picture, y, x, end) - paperIn(picture, other, x, end)) < OTHER_SURFACE;
      if (edge < height && isSurface(edge - 1, edge)) continue;
      // On a scaled screen an edge may lie within a row of pixels, which then has something of both sides.
      const bottom = isSurface(edge - 2, edge - 1) ? edge : edge - 1;
      const isFound = found.some((half) => half.x === x && half.y + half.height === bottom);
      if (!isFound) found.push(...halfLineAbove(picture, bottom, x, end));
    }
  }
  return found.slice(-MOST_EDGES);
}

/** Where nothing is written in a row of pixels. */
function plainRuns({ grey, width }: Picture, y: number): { x: number; end: number }[] {
  const runs = [];
  const row = y * width;
  for (let x = 0, end = 1; end <= width; end++) {
    if (end < width && Math.abs(grey[row + end]! - grey[row + end - 1]!) < OTHER_SURFACE) continue;
    if (end - x >= SHORTEST_EDGE) runs.push({ x, end });
    x = end;
  }
  return runs;
}

/** The most frequent shade. */
function paperIn({ grey, width }: Picture, y: number, x: number, end: number): number {
  const counts = new Uint32Array(256);
  let paper = 0;
  for (let at = y * width + x; at < y * width + end; at++) {
    const shade = grey[at]!;
    counts[shade]!++;
    if (counts[shade]! > counts[paper]!) paper = shade;
  }
  return paper;
}

function halfLineAbove(picture: Picture, bottom: number, x: number, end: number): HalfLine[] {
  const { grey, ink, width } = picture;
  const paper = paperIn(picture, bottom - 1, x, end);
  // The ink is without the waves under misspelt words.
  const isDark = (at: number, y: number) =>
    ink[y * width + at]! < 255 && Math.abs(grey[y * width + at]! - paper) >= LETTER;
  const strokesIn = (y: number) => {
    const strokes = [];
    for (let at = x + 1; at < end; at++) if (isDark(at, y) && !isDark(at - 1, y)) strokes.push(at);
    return strokes;
  };
  const last = strokesIn(bottom - 1);
  const groups = strokeGroups(last);
  const texts = groups.filter(({ length }) => length >= FEWEST_STROKES);
  if (texts.length === 0) return [];
  const borders = new Set(groups.map(([first]) => first));
  const fewest = BETWEEN_LINES * (last.length - groups.length);
  /** From the edge upwards. */
  const rows = [last];
  for (let y = bottom - 2; y >= 0 && rows.length <= HALF_LINE.most; y--) {
    const row = strokesIn(y);
    if (row.filter((at) => !borders.has(at)).length <= fewest) break;
    rows.push(row);
  }
  const height = rows.length;
  if (height < HALF_LINE.least || height > HALF_LINE.most) return [];
  const isCutOff = texts.some((text) => !endsAbove(text, rows));
  return isCutOff ? [{ x, y: bottom - height, width: end - x, height, paper }] : [];
}

/** Those that stand close together. */
function strokeGroups(strokes: readonly number[]): number[][] {
  const groups: number[][] = [];
  for (const at of strokes) {
    const group = groups.at(-1);
    if (group && at - group.at(-1)! <= FURTHEST_STROKE) group.push(at);
    else groups.push([at]);
  }
  return groups;
}

/** Whether most strokes of a text end above the edge, as they do in a whole line. */
function endsAbove(text: readonly number[], rows: readonly number[][]): boolean {
  const counts = rows.map((row) => row.filter((at) => at >= text[0]! && at <= text.at(-1)!).length);
  const most = Math.max(...counts);
  return counts.slice(0, counts.indexOf(most)).some((count) => count <= BELOW_LINE * most);
}
