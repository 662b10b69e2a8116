import type { TextLine } from './lines';

/** Browsers print "1/3" behind the address. */
const PAGE_NUMBER = /^(?:page\s*)?\d+(?:\s*(?:of|\/)\s*\d+)?$|\bpage\s+\d+\b|^\w+:\/\/\S+\s\d+\/\d+$/i;

function edgeKey({ y, text }: TextLine): string {
  return `${Math.round(y / 6)} ${(PAGE_NUMBER.test(text) ? text.replace(/\d+/g, '#') : text).toLowerCase()}`;
}

type IsOuter = (line: TextLine, other: TextLine) => boolean;

function outermost(lines: TextLine[], isOuter: IsOuter): Map<number, TextLine> {
  const edge = new Map<number, TextLine>();
  for (const line of lines) {
    const other = edge.get(line.page);
    if (!other || isOuter(line, other)) edge.set(line.page, line);
  }
  return edge;
}

/** Drops the headers or the footers: lines that recur at the same height. */
function withoutEdge(lines: TextLine[], isOuter: IsOuter): TextLine[] {
  const edge = outermost(lines, isOuter);
  const first = new Set(recurring([...edge.values()], edgeKey, Math.max(2, Math.ceil((edge.size - 1) / 2))));
  const rest = lines.filter((line) => !first.has(line));
  // A second line is one only if it is on all these pages: "Click Next" may well top some of them.
  const inner = [...outermost(rest, isOuter).values()].filter(({ page }) => first.has(edge.get(page)!));
  const second = new Set(recurring(inner, edgeKey, Math.max(2, first.size)));
  return rest.filter((line) => !second.has(line));
}

export function withoutRunningLines(lines: TextLine[]): TextLine[] {
  const withoutHeaders = withoutEdge(lines, (line, other) => line.y < other.y);
  return withoutEdge(withoutHeaders, (line, other) => line.y >= other.y);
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
