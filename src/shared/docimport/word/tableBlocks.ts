import type { DocumentBlock } from '../document';

export interface TableRow {
  cells: DocumentBlock[][];
  /** Word itself numbers it: its first cell holds a list item without text. */
  isNumbered: boolean;
}

const ROW_NUMBER = /^\s*(?:step\s*)?(\d{1,3})\s*[.):]?\s*$/i;

function rowNumber([block, ...more]: DocumentBlock[] = []): number | null {
  const number = block?.kind === 'para' && more.length === 0 && ROW_NUMBER.exec(block.text);
  return number ? Number(number[1]) : null;
}

/** The text goes first, for the screenshot may stand in a column before it. */
function asStep(blocks: DocumentBlock[]): DocumentBlock[] {
  const step = blocks.find((block) => block.kind === 'para');
  if (!step) return blocks;
  return [{ ...step, list: { ordered: true, level: 0 } }, ...blocks.filter((block) => block !== step)];
}

/** Reads a table row by row. Where its first column counts rows with screenshots, each of these is a step. */
export function tableBlocks(rows: TableRow[]): DocumentBlock[] {
  let count = 0;
  const numbers = rows.map(({ cells, isNumbered }) => (isNumbered ? ++count : rowNumber(cells[0])));
  const counted = numbers.filter((number) => number !== null);
  const isCounting = counted.every((number, at) => number === counted[0]! + at);
  const isIllustrated = rows.some(
    ({ cells }, at) => numbers[at] !== null && cells.flat().some(({ kind }) => kind === 'image'),
  );
  return rows.flatMap(({ cells }, at) =>
    isCounting && isIllustrated && numbers[at] !== null ? asStep(cells.slice(1).flat()) : cells.flat(),
  );
}
