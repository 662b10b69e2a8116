import { STEP_START } from '../text';
import type { TextLine } from './lines';

/** Browsers print "1/3" behind the address. */
const PAGE_NUMBER = /^(?:page\s*)?\d+(?:\s*(?:of|\/)\s*\d+)?$|\bpage\s+\d+\b|^\w+:\/\/\S+\s\d+\/\d+$/i;

function edgeKey({ y, text }: TextLine): string {
  return `${Math.round(y / 6)} ${(PAGE_NUMBER.test(text) ? text.replace(/\d+/g, '#') : text).toLowerCase()}`;
}

/** The last tenth of a page, as a share of its height. */
const FOOT = 0.9;
const FOOTER_ROWS = 3;
const mostOf = (pages: number) => Math.max(2, Math.ceil((pages - 1) / 2));

type IsOuter = (line: TextLine, other: TextLine) => boolean;

function outermost(lines: TextLine[], isOuter: IsOuter): Map<number, TextLine> {
  const edge = new Map<number, TextLine>();
  for (const line of lines) {
    const other = edge.get(line.page);
    if (!other || isOuter(line, other)) edge.set(line.page, line);
  }
  return edge;
}

/** Drops the headers: lines that recur at the same height. */
function withoutHeaders(lines: TextLine[]): TextLine[] {
  const isOuter: IsOuter = (line, other) => line.y < other.y;
  const edge = outermost(lines, isOuter);
  const first = new Set(recurring([...edge.values()], (line) => [edgeKey(line)], mostOf(edge.size)));
  const rest = lines.filter((line) => !first.has(line));
  // A second line is one only if it is on all these pages: "Click Next" may well top some of them.
  const inner = [...outermost(rest, isOuter).values()].filter(({ page }) => first.has(edge.get(page)!));
  const second = new Set(recurring(inner, (line) => [edgeKey(line)], Math.max(2, first.size)));
  return rest.filter((line) => !second.has(line));
}

/** At the foot, the height may differ. A number that grows with the pages counts them: "Seite 3 von 12". */
function footerKeys(line: TextLine, foot: number): string[] {
  const { page, y, text } = line;
  if (y < foot || STEP_START.test(text)) return [edgeKey(line)];
  const counted = [...text.matchAll(/\d+/g)].map(
    ({ 0: number, index }) =>
      `${text.slice(0, index)}#${Number(number) - page}${text.slice(index + number.length)}`,
  );
  return [edgeKey(line), text, ...counted];
}

/** Drops the footers, from the lowest line of each page up. */
function withoutFooters(lines: TextLine[], needed: number): TextLine[] {
  const lowestOf = (some: TextLine[]) => [...outermost(some, (line, other) => line.y >= other.y).values()];
  let lowest = lowestOf(lines);
  const foot = FOOT * lowest.reduce((most, { y }) => Math.max(most, y), 0);
  let rest = lines;
  for (let row = 0; row < FOOTER_ROWS; row += 1) {
    const footers = new Set(recurring(lowest, (line) => footerKeys(line, foot), needed));
    if (footers.size === 0) break;
    rest = rest.filter((line) => !footers.has(line));
    lowest = lowestOf(rest).filter(({ y }) => y >= foot);
  }
  return rest;
}

export function withoutRunningLines(lines: TextLine[]): TextLine[] {
  const pages = new Set(lines.map(({ page }) => page)).size;
  return withoutFooters(withoutHeaders(lines), mostOf(pages));
}

/** The items that have a key which is found on at least `needed` pages. */
export function recurring<T extends { page: number }>(
  items: T[],
  keysOf: (item: T) => string[],
  needed: number,
) {
  const pages = new Map<string, Set<number>>();
  for (const item of items)
    for (const key of keysOf(item)) pages.set(key, (pages.get(key) ?? new Set<number>()).add(item.page));
  return items.filter((item) => keysOf(item).some((key) => pages.get(key)!.size >= needed));
}
