import { isLevel, isOver, MANY_LINES, type TextLine } from './lines';

const isBefore = (one: TextLine, line: TextLine) => (isLevel(line, one) ? one.x < line.x : one.y < line.y);

/**
 * Text is painted in reading order, column by column and cell by cell. What is painted apart from its
 * surroundings, as captions often are, goes before the line below it, and what follows goes on from there.
 */
function placeOf(line: TextLine, lines: TextLine[]): number {
  const { after } = line;
  const below = lines.findIndex((one) => one.y > line.y && isOver(line, one));
  const above = lines[below - 1];
  const isInGap = !!above && above.y < line.y && isOver(line, above);
  const last = after ? lines.indexOf(after) : -1;
  if (!after || last < 0 || line.y <= after.y || (isInGap && !isOver(line, after)))
    return below < 0 ? lines.length : below;
  const next = lines.findIndex((one, at) => at > last && !(one.y > after.y && isBefore(one, line)));
  return next < 0 ? lines.length : next;
}

/** Expects the lines in the order in which they were painted. */
export function inReadingOrder(lines: TextLine[]): TextLine[] {
  const pages = new Map<number, TextLine[]>();
  for (const line of lines) {
    const page = pages.get(line.page) ?? [];
    pages.set(line.page, page);
    page.splice(page.length < MANY_LINES ? placeOf(line, page) : page.length, 0, line);
  }
  return [...pages.values()].flat();
}
