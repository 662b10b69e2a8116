import type { TextLine } from './lines';

/** The least height of a column, in points. */
const MIN_HEIGHT = 150;
/** By how much a list may start left of the text that begins its column. */
const OUTDENT = 40;

/** Whether a line begins a column: text goes on there far higher and to the right. */
function beginsColumn({ page, x, y }: TextLine, index: number, lines: TextLine[]): boolean {
  const before = lines[index - 1];
  if (before?.page !== page || before.y - y <= MIN_HEIGHT || x <= before.x + OUTDENT) return false;
  // The cells of a table start like that too, but there are rows above or below them.
  const isRight = (line: TextLine) => line.x >= x - OUTDENT;
  const above = lines.slice(0, index).filter((line) => line.page === page && line.y < y && isRight(line));
  const below = lines.slice(index).filter((line) => line.page === page && line.y > y && !isRight(line));
  const footer = 1;
  return above.length === 0 && below.length <= footer;
}

/** Tells the column of its page that something starts in. */
export function columnsAmong(lines: TextLine[]): (item: { page: number; x: number }) => number {
  const starts = lines.filter(beginsColumn);
  return ({ page, x }) => starts.filter((start) => start.page === page && start.x - OUTDENT <= x).length;
}
