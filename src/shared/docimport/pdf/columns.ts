import type { TextLine } from './lines';

/** The least height of a column, in points: the cells of a table's row start anew as well, but are lower. */
const MIN_HEIGHT = 150;
/** By how much a list may start left of the text that begins its column. */
const OUTDENT = 40;

/** Tells the column that something on a page starts in. Text that goes on far higher and to the right begins one. */
export function columnsAmong(lines: TextLine[]): (item: { page: number; x: number }) => number {
  const starts = lines.filter(({ page, x, y }, index) => {
    const before = lines[index - 1];
    return before?.page === page && before.y - y > MIN_HEIGHT && x > before.x + OUTDENT;
  });
  return ({ page, x }) => starts.filter((start) => start.page === page && start.x - OUTDENT <= x).length;
}
