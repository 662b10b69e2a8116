// Coordinates are points from the page's top-left corner.
import { cleanText } from '../text';
import { inReadingOrder } from './rightToLeft';

export interface TextLine {
  page: number;
  x: number;
  y: number;
  size: number;
  text: string;
  bold: boolean;
}

export interface TextRun extends TextLine {
  width: number;
}

/** A smaller gap, as a share of the font size, is kerning within a word. */
const WORD_GAP = 0.15;
/** Browsers print "1/3" behind the address. */
const PAGE_NUMBER = /^(?:page\s*)?\d+(?:\s*(?:of|\/)\s*\d+)?$|\bpage\s+\d+\b|^\w+:\/\/\S+\s\d+\/\d+$/i;

export function toLines(runs: TextRun[]): TextLine[] {
  const lines: TextRun[][] = [];
  for (const run of runs) {
    if (!run.text) continue;
    const line = lines.at(-1);
    const first = line?.[0];
    if (first?.page === run.page && Math.abs(first.y - run.y) < Math.max(2, 0.45 * run.size)) line!.push(run);
    else lines.push([run]);
  }
  return lines.map(toLine).filter(({ text }) => text);
}

function toLine(runs: TextRun[]): TextLine {
  const [{ page, x, y, bold }] = runs as [TextRun];
  return {
    page,
    x,
    y,
    size: Math.max(...runs.map(({ size }) => size)),
    text: cleanText(joined(inReadingOrder(runs))),
    bold: bold && runs.every((run) => run.bold || !run.text.trim()),
  };
}

function joined(runs: TextRun[]): string {
  return runs.reduce((text, run, index) => {
    const before = runs[index - 1] ?? run;
    const gap = Math.max(run.x - before.x - before.width, before.x - run.x - run.width);
    return text + (gap > WORD_GAP * run.size ? ' ' : '') + run.text;
  }, '');
}

function edgeKey({ y, text }: TextLine): string {
  return `${Math.round(y / 6)} ${(PAGE_NUMBER.test(text) ? text.replace(/\d+/g, '#') : text).toLowerCase()}`;
}

/** Drops the headers and footers that recur at the same height. */
export function withoutRunningLines(lines: TextLine[]): TextLine[] {
  const edges = new Map<number, [TextLine, TextLine]>();
  for (const line of lines) {
    const [top, bottom] = edges.get(line.page) ?? [line, line];
    edges.set(line.page, [line.y < top.y ? line : top, line.y >= bottom.y ? line : bottom]);
  }
  const needed = Math.max(2, Math.ceil((edges.size - 1) / 2));
  const running = new Set(recurring([...edges.values()].flat(), edgeKey, needed));
  return lines.filter((line) => !running.has(line));
}

/** The items whose key is found on at least `needed` pages. */
export function recurring<T extends { page: number }>(
  items: T[],
  keyOf: (item: T) => string,
  needed: number,
) {
  const pages = new Map<string, Set<number>>();
  for (const item of items) {
    const key = keyOf(item);
    pages.set(key, (pages.get(key) ?? new Set<number>()).add(item.page));
  }
  return items.filter((item) => pages.get(keyOf(item))!.size >= needed);
}

/** The font size that most characters have. */
export function bodySize(lines: TextLine[]): number {
  const weights = new Map<number, number>();
  for (const { size, text } of lines) {
    const rounded = Math.round(size * 2) / 2;
    weights.set(rounded, (weights.get(rounded) ?? 0) + text.length);
  }
  return [...weights].sort((a, b) => b[1] - a[1])[0]?.[0] ?? 10;
}
