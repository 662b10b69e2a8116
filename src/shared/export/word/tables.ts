import { type ITableOptions, Paragraph, Table, TableCell, TableRow, TextRun } from 'docx';
import type { TextLook } from '../template';
import type { WordContext } from './context';
import { HAIRLINE, noBorders, rule, runLook, shade, tableBorders, tint } from './looks';
import { tw } from './units';

/** Twips of an empty line. */
export const LINE = 260;

/** An empty line with twips after it. All is spacing, which takes no room, and so no page, at the foot of one. */
export const gap = (after: number, keepNext?: boolean) =>
  new Paragraph({ keepNext, spacing: { ...HAIRLINE, after: LINE + after } });

/** Column widths are in twips. Borderless and without cell margins unless the options give them. */
export function fixedTable(columnWidths: number[], options: ITableOptions): Table {
  return new Table({
    layout: 'fixed',
    width: { size: columnWidths.reduce((sum, width) => sum + width), type: 'dxa' },
    columnWidths,
    borders: noBorders,
    margins: { left: 0, right: 0 },
    // Left open, LibreOffice takes the direction of the first text.
    visuallyRightToLeft: false,
    ...options,
  });
}

const RULED = {
  borders: tableBorders(rule(4, '94A3B8')),
  margins: { top: 60, bottom: 60, left: 100, right: 100 },
};

interface CellOptions {
  /** Of a header cell, which is in bold. */
  fill?: string;
  look?: TextLook;
  /** Keeps its row on the page of the next one. */
  keepNext?: boolean;
}

function cell(text: string, { fill, look, keepNext }: CellOptions = {}): TableCell {
  const { font, size, color } = look ? runLook(look) : ({} as Partial<ReturnType<typeof runLook>>);
  const run = new TextRun({ text, font, size, color, bold: fill ? true : undefined });
  return new TableCell({
    shading: fill ? shade(fill) : undefined,
    children: [new Paragraph({ keepNext, children: [run] })],
  });
}

export function grid(
  { usable, accent }: WordContext,
  columns: readonly string[],
  rows: readonly string[][],
  rowHeight?: number,
): Table {
  const width = tw(usable.width);
  const fill = tint(accent, 0.9);
  const head = new TableRow({
    tableHeader: true,
    cantSplit: true,
    children: columns.map((name) => cell(name, { fill, keepNext: rows.length > 0 })),
  });
  const height = rowHeight ? ({ value: rowHeight, rule: 'atLeast' } as const) : undefined;
  // No row or two of a table alone on a page, and rows to sign all on one.
  const keepNext = (at: number) => at < rows.length - 1 && (height !== undefined || at >= rows.length - 3);
  const body = rows.map(
    (row, at) =>
      new TableRow({
        height,
        cantSplit: true,
        children: row.map((text) => cell(text, { keepNext: keepNext(at) })),
      }),
  );
  const widths = columns.map(() => Math.floor(width / columns.length));
  return fixedTable(widths, { ...RULED, width: { size: width, type: 'dxa' }, rows: [head, ...body] });
}

interface KeyValueOptions {
  /** Of the key cells. */
  fill: string;
  look?: TextLook;
  /** Twips from the cover's top left corner. */
  float?: { x: number; y: number };
}

export function keyValue(
  rows: readonly [string, string][],
  width: number,
  { fill, look, float }: KeyValueOptions,
): Table {
  const keyWidth = Math.round(width * 0.38);
  return fixedTable([keyWidth, width - keyWidth], {
    ...RULED,
    float: float && {
      // The cover's margin is the page's edge. LibreOffice does not float a table that is anchored to the
      // page both ways and starts in its lower left quarter.
      horizontalAnchor: 'margin',
      verticalAnchor: 'page',
      absoluteHorizontalPosition: float.x,
      absoluteVerticalPosition: float.y,
    },
    rows: rows.map(
      ([key, value]) => new TableRow({ children: [cell(key, { fill, look }), cell(value, { look })] }),
    ),
  });
}
