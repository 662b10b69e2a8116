// Coordinates are points from the page's top-left corner.
import { cleanText } from '../text';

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
const PAGE_NUMBER = /^(?:page\s*)?\d+(?:\s*(?:of|\/)\s*\d+)?$|\bpage\s+\d+\b/i;

export function toLines(runs: TextRun[]): TextLine[] {
  const lines: TextLine[] = [];
  let end = 0;
  for (const { width, ...run } of runs) {
    if (!run.text) continue;
    const line = lines.at(-1);
    if (line?.page === run.page && Math.abs(line.y - run.y) < Math.max(2, 0.45 * run.size)) {
      line.text += run.x - end > WORD_GAP * run.size ? ` ${run.text}` : run.text;
      line.size = Math.max(line.size, run.size);
      line.bold &&= run.bold || !run.text.trim();
    } else lines.push(run);
    end = run.x + width;
  }
  return lines.map((line) => ({ ...line, text: cleanText(line.text) })).filter(({ text }) => text);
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
