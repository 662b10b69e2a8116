import { expect, test } from 'vitest';
import { columnsOf, withoutCursor } from './wordBoxes';

test.each([
  ['[192.168.13.89', '[192.168.13.89 (Allowed IP)', '192.168.13.89'],
  ['|4111', '|4111 1111 1111 1111', '4111'],
  ['7275|', 'SSN: 156-13-7275|', '7275'],
  ['8836]', 'Fax 8836]', '8836'],
  ['[see', 'more [see below]', '[see'],
  ['|Name|', '|Name| Town|', '|Name|'],
])('“%s” in “%s” is “%s”', (word, line, meant) => expect(withoutCursor(word, line)).toBe(meant));

test.each([
  ['a date beside a number', 22, '2026-11-10', [['912 604 778'], ['2026-11-10']]],
  ['the groups of a number that are set far apart', 14, '2026', [['912 604 778 2026']]],
])('%s', (_, gap, next, columns) => {
  // A comma or a letter that goes below the line makes its word higher.
  const words = ['912', '604', '778', next].map((text, at) => ({
    text,
    x: at * (30 + 5),
    y: 0,
    width: 30,
    height: at === 0 ? 14 : 10,
  }));
  words[3]!.x += gap - 5;
  const texts = columnsOf(words, () => false).map((column) => [column.map(({ text }) => text).join(' ')]);
  expect(texts).toEqual(columns);
});

test.each([
  ['the border of a cell', 40, ['ls', 'wc']],
  ['a pipe', 12, ['ls | wc']],
])('%s is told by how far it goes', (_, length, columns) => {
  const words = ['ls', '|', 'wc'].map((text, at) => ({ text, x: at * 15, y: 20, width: 10, height: 12 }));
  const texts = columnsOf(words, (x, y) => x === 20 && Math.abs(y - 26) <= length / 2);
  expect(texts.map((column) => column.map(({ text }) => text).join(' '))).toEqual(columns);
});
