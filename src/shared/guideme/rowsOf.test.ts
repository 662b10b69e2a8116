import { expect, it } from 'vitest';
import { rowsOf } from './rowsOf';

const placed = (text: string, x: number, y: number) => ({ text, bounds: { x, y, width: 80, height: 20 } });

it.each([
  ['in a line with another button', 40, { Name: 0, Town: 0, Edit: 0, Delete: 0 }],
  ['that follow it', 40, { Edit: 0, Delete: 0, Name: 0 }],
  ['above and below it', 70, { Name: 0, Edit: 12, Town: 24 }],
  ['mostly below it', 110, { Name: 0, Edit: 0, Town: 25, Date: 50 }],
  ['on a card above it', 130, { Name: 0, Town: 25, Edit: 60, Delete: 60 }],
  ['in a caption', 160, { Edit: 0, Name: 60, Town: 85 }],
])('tells the texts that belong to a control %s', (_, height, row) => {
  const rows = [0, 1, 2].map((index) =>
    Object.entries(row).map(([text, y], place) =>
      placed(`${text} ${index}`, 100 * place, y + height * index),
    ),
  );
  const isControl = ({ text }: { text: string }) => text.startsWith('Edit');
  const shown = [
    placed('Customers', 0, -80),
    placed('Filter', 0, -40),
    ...rows.flat(),
    placed('Imprint', 0, 600),
  ];
  const expected = rows.map((texts) => texts.filter((text) => !isControl(text)));
  expect(rowsOf(shown.filter(isControl), shown)).toEqual(expected);
});

it('gives no texts of a neighbour to a row with an empty cell', () => {
  const rows = [
    ['Ada', 'London', 'Edit'],
    ['Alan', 'Edit'],
    ['Grace', 'New York', 'Edit'],
    ['Kurt', 'Brno', 'Edit'],
  ].map((texts, row) => texts.map((text, column) => placed(text, 100 * column, 40 * row)));
  const controls = rows.map((row) => row.at(-1)!);
  expect(rowsOf(controls, rows.flat())).toEqual(rows.map((row) => row.slice(0, -1)));
});
