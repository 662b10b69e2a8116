import type { TextLine } from './lines';

/** Headers and footers may have as many. */
const MAX_LINES = 2;
/** Browsers print "1/3" behind the address. */
const PAGE_NUMBER = /^(?:page\s*)?\d+(?:\s*(?:of|\/)\s*\d+)?$|\bpage\s+\d+\b|^\w+:\/\/\S+\s\d+\/\d+$/i;

function edgeKey({ y, text }: TextLine): string {
  return `${Math.round(y / 6)} ${(PAGE_NUMBER.test(text) ? text.replace(/\d+/g, '#') : text).toLowerCase()}`;
}

/** Drops the outermost lines that recur at the same height. */
function withoutRecurringEdges(lines: TextLine[]): TextLine[] {
  const edges = new Map<number, [TextLine, TextLine]>();
  for (const line of lines) {
    const [top, bottom] = edges.get(line.page) ?? [line, line];
    edges.set(line.page, [line.y < top.y ? line : top, line.y >= bottom.y ? line : bottom]);
  }
  const needed = Math.max(2, Math.ceil((edges.size - 1) / 2));
  const running = new Set(recurring([...edges.values()].flat(), edgeKey, needed));
  return lines.filter((line) => !running.has(line));
}

/** Drops headers and footers. */
export function withoutRunningLines(lines: TextLine[]): TextLine[] {
  let rest = lines;
  for (let line = 0; line < MAX_LINES; line += 1) rest = withoutRecurringEdges(rest);
  return rest;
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
