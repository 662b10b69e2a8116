import type { Line, Word } from 'tesseract.js';
import { expect, test } from 'vitest';
import { columnsOf, letterStarts, withinRow, withoutCursor, withoutLineAbove } from './wordBoxes';

test.each([
  ['[192.168.13.89', '[192.168.13.89 (Allowed IP)', '192.168.13.89'],
  ['|4111', '|4111 1111 1111 1111', '4111'],
  ['7275|', 'SSN: 156-13-7275|', '7275'],
  ['8836]', 'Fax 8836]', '8836'],
  ['[see', 'more [see below]', '[see'],
  ['|Name|', '|Name| Town|', '|Name|'],
])('“%s” in “%s” is “%s”', (word, line, meant) => expect(withoutCursor(word, line)).toBe(meant));

test.each([
  ['an order beside a number', 'PO-2026-11', 5, 22, ['912 604 778', 'PO-2026-11']],
  ['an order in the next cell of a dense table', 'PO-2026-11', 7, 12, ['912 604 778', 'PO-2026-11']],
  ['the groups of a number that are set far apart', '1104', 14, 14, ['912 604 778 1104']],
])('%s', (_, last, blank, gap, columns) => {
  let right = 0;
  const words = ['912', '604', '778', last].map((text, at) => {
    const x = right + (at < 3 ? blank : gap);
    right = x + 7 * text.length;
    // Tesseract's boxes may reach into the next row.
    return { text, x, y: 0, width: 7 * text.length, height: at === 0 ? 11 : 22 };
  });
  const texts = columnsOf(words).map((column) => column.map(({ text }) => text).join(' '));
  expect(texts).toEqual(columns);
});

test.each([
  ['the border of a cell', 18, ['ls', 'wc']],
  ['a pipe', 13, ['ls | wc']],
])('%s is told by its height', (_, height, columns) => {
  const words = ['ls', '|', 'wc'].map((text, at) => ({ text, x: at * 15, y: 0, width: 10, height: 10 }));
  words[1]!.height = height;
  const texts = columnsOf(words).map((column) => column.map(({ text }) => text).join(' '));
  expect(texts).toEqual(columns);
});

test.each([
  ['begin where their boxes do', 24, [10, 15, 24]],
  ['have no known places where a box takes in the letter before', 20, undefined],
])('letters %s', (_, last, starts) => {
  const boxes = [
    [10, 14],
    [15, 24],
    [last, 30],
  ];
  const symbols = boxes.map(([x0, x1]) => ({ bbox: { x0, x1 } })) as Word['symbols'];
  expect(letterStarts({ symbols })).toEqual(starts);
});

test.each([
  ['a word whose box takes in the rows around it', 100, [75, 110]],
  ['a large word', 250, [60, 110]],
])('%s keeps to its row', (_, width, [y0, y1]) => {
  const word = { text: 'rosa@quill', bbox: { x0: 0, y0: 60, x1: width, y1: 120 } };
  const row = { baseline: { x0: 0, y0: 100, x1: 300, y1: 100 }, rowAttributes: { rowHeight: 25 } };
  expect(withinRow(word, row as Line)).toMatchObject({ y0, y1: expect.closeTo(y1!, -1) });
});

test('a cell that stands lower than the line that it was read in is covered whole', () => {
  const word = { text: 'Miriam', bbox: { x0: 0, y0: 440, x1: 44, y1: 453 } };
  const line = { baseline: { x0: 0, y0: 443, x1: 300, y1: 443 }, rowAttributes: { rowHeight: 17 } };
  expect(withinRow(word, line as Line)).toEqual(word.bbox);
});

test.each([
  ['begins where another reading saw it begin', { y: 112, height: 14 }, { y: 112, height: 14 }],
  ['keeps its lower end', { y: 112, height: 8 }, { y: 112, height: 13 }],
  ['keeps its box where the other one is hardly lower', { y: 102, height: 14 }, { y: 100, height: 25 }],
  ['keeps its box where the same word stands below it', { y: 126, height: 14 }, { y: 100, height: 25 }],
])('a word %s', (_, other, expected) => {
  const word = { text: 'ada@quill.io', x: 31, y: 100, width: 90, height: 25 };
  const { words } = withoutLineAbove({ text: word.text, words: [word] }, [{ ...word, ...other }]);
  expect(words).toEqual([{ ...word, ...expected }]);
});
