// Rebuilds headings and paragraphs from the positioned text of a PDF.
import type { Rect } from '../../geometry';
import type { DocumentBlock } from '../document';
import { BARE_LABEL, NOTE_RE, paragraph, STEP_START } from '../text';
import { bodySize, type TextLine, type TextRun, toLines, withoutRunningLines } from './lines';

export interface PlacedImage extends Rect {
  page: number;
  image: number;
}

interface Passage extends TextLine {
  lastY: number;
  heading: number | null;
  bullet: boolean;
}

/** Around a line's end: after a hyphen, or within Chinese and Japanese. */
const NO_BLANK = /^-|^[\u3000-\u30ff\u3400-\u9fff\uff00-\uff60]{2}$/;
const BULLET = /^\s*[•◦▪▫●○■□‣⁃–-]\s+/;

function headingLevels(lines: TextLine[], smallest: number): (line: TextLine) => number | null {
  const isBig = ({ size, text }: TextLine) => size >= smallest && text.length <= 120;
  const sizes = [...new Set(lines.filter(isBig).map(({ size }) => Math.round(size)))].sort((a, b) => b - a);
  return (line) => {
    if (isBig(line)) return Math.min(3, sizes.indexOf(Math.round(line.size)) + 1);
    const { bold, text } = line;
    const isText = /[.:,;]$/.test(text) || STEP_START.test(text) || BARE_LABEL.test(text);
    return bold && text.length <= 70 && !isText ? sizes.length + 1 : null;
  };
}

function continues(open: Passage, { page, y, size, text }: TextLine): boolean {
  const adjoins = open.page === page && y - open.lastY < 1.9 * size && Math.abs(size - open.size) < 1;
  const startsBlock = BULLET.test(text) || STEP_START.test(text) || NOTE_RE.test(text);
  return open.heading === null && adjoins && !startsBlock && !BARE_LABEL.test(open.text);
}

/** A heading that is too long for one line. Bold lines of the text's size are as close, but may be apart. */
function wraps(open: Passage, { page, y, size, text }: TextLine, smallest: number): boolean {
  const adjoins = open.page === page && y > open.lastY && y - open.lastY < 1.5 * size;
  const isSame = Math.abs(size - open.size) < 1 && size >= smallest;
  return open.heading !== null && adjoins && isSame && !/^(?:step\s*)?\d/i.test(text);
}

function toPassages(lines: TextLine[]): Passage[] {
  const smallest = 1.15 * bodySize(lines);
  const levelOf = headingLevels(lines, smallest);
  const passages: Passage[] = [];
  for (const line of lines) {
    const heading = levelOf(line);
    const open = passages.at(-1);
    if (open && (heading === null ? continues(open, line) : wraps(open, line, smallest))) {
      open.text += NO_BLANK.test(`${open.text.at(-1)}${line.text[0]}`) ? line.text : ` ${line.text}`;
      open.lastY = line.y;
    } else passages.push({ ...line, lastY: line.y, heading, bullet: BULLET.test(line.text) });
  }
  return passages;
}

function toBlock(item: Passage | PlacedImage): DocumentBlock {
  if ('image' in item) return { kind: 'image', image: item.image };
  if (item.heading !== null) return { kind: 'heading', level: item.heading, text: item.text };
  const text = item.text.replace(BULLET, '');
  return {
    kind: 'para',
    text,
    html: paragraph(text),
    ...(item.bullet && { list: { ordered: false, level: 0 } }),
  };
}

/** A step that stands beside its screenshot, as in a table, starts above the middle of it. */
function isAbove({ x, y, width, height, page }: PlacedImage, text: Passage): boolean {
  const isBeside = text.x < x || text.x > x + width;
  return (page - text.page || y + (isBeside ? height / 2 : 0) - text.y) < 0;
}

export function layoutBlocks(runs: TextRun[], images: PlacedImage[]): DocumentBlock[] {
  const pictures = images.toSorted((a, b) => a.page - b.page || a.y - b.y);
  // A merge rather than a sort: text keeps its reading order, which in columns is not that of its heights.
  const items: (Passage | PlacedImage)[] = [];
  let next = 0;
  for (const passage of toPassages(withoutRunningLines(toLines(runs)))) {
    while (next < pictures.length && isAbove(pictures[next]!, passage)) items.push(pictures[next++]!);
    items.push(passage);
  }
  return [...items, ...pictures.slice(next)].map(toBlock);
}
