import { expect, test } from 'vitest';
import { picker } from '../../../../test/support/cloudService/unsteady';
import { type TextRun, toLines } from './lines';
import { inReadingOrder } from './readingOrder';
import { withoutRunningLines } from './runningLines';

const line = (text: string, page: number, x: number, y: number, width: number): TextRun => {
  return { page, x, y, width, size: 10, bold: false, text };
};
const read = (runs: TextRun[]) => inReadingOrder(withoutRunningLines(toLines(runs))).map(({ text }) => text);

/** Pages of one or two columns, with captions that are painted after all other text. */
function randomPages(seed: number) {
  const pick = picker(seed);
  const expected: string[] = [];
  const painted = [1, 2, 3].flatMap((page) => {
    const body: TextRun[] = [];
    const captions: TextRun[] = [];
    for (const column of pick([[0], [0, 1]])) {
      const last = pick([3, 12, 30]);
      for (let row = 0; row <= last; row += 1) {
        const text = `${page}/${column}/${row}`;
        const isCaption = row > 0 && row < last && pick([true, false, false]);
        const run = line(
          text,
          page,
          column * 300,
          30 + row * 20 + column * 7,
          isCaption ? 60 : pick([70, 280]),
        );
        (isCaption ? captions : body).push(run);
        expected.push(text);
      }
    }
    const text = [...body, ...captions];
    const number = line(`${page}`, page, 290, 800, 20);
    return pick([
      [number, ...text],
      [...text, number],
    ]);
  });
  return { painted, expected };
}

test.each(Array.from({ length: 40 }, (_, index) => index + 1))(
  'text keeps its order wherever page numbers and captions are painted (seed %i)',
  (seed) => {
    const { painted, expected } = randomPages(seed);
    expect(read(painted)).toEqual(expected);
  },
);

test('a first page that begins with its number keeps the order of long and short lines', () => {
  const text = ['Title', '1. Open the settings of the program.', '2. Go'].map((text, at) =>
    line(text, 1, 0, at * 40, text.length * 5),
  );
  expect(read([line('7', 1, 90, 800, 5), ...text]).filter((text) => text !== '7')).toEqual(
    text.map(({ text }) => text),
  );
});
