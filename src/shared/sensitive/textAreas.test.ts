import { describe, expect, it } from 'vitest';
import type { OcrLine } from '../capture';
import { readableText } from './readableText';
import { findSensitiveAreas, findTextAreas, findTypedAreas, lineSpans, spanBox } from './textAreas';

/** Words in a row, ten pixels a character, one character apart. */
function line(text: string, y = 10): OcrLine {
  let x = 40;
  const words = text.split(' ').map((word) => {
    const left = x;
    const letters = Array.from({ length: word.length }, (_, at) => left + at * 10);
    const box = { text: word, x, y, width: word.length * 10, height: 16, letters };
    x += box.width + 10;
    return box;
  });
  return { text, words };
}
/** The box of characters as `line` lays them out. */
const box = (start: number, end: number, y = 10) => ({
  ...{ x: 40 + start * 10 - 3, y: y - 3 },
  ...{ width: (end - start) * 10 + 6, height: 22 },
});
const boxes = (lines: OcrLine[], query: string, options = {}) => findTextAreas(lines, query, options);

it('boxes a part of a long word and stays on the picture when asked', () => {
  const { spans } = lineSpans(line('abcdefghijklmnopqrst'));
  expect(spanBox(spans, 10, 15)).toEqual({ x: 137, y: 7, width: 56, height: 22 });
  expect(spanBox(spans, 0, 5, { before: 9 })).toMatchObject({ x: -53 });
  expect(spanBox(spans, 0, 5, { before: 9, image: { width: 60, height: 20 } })).toEqual({
    ...{ x: 0, y: 7, width: 60, height: 13 },
  });
  expect(spanBox(spans, 20, 25)).toBeNull();
});

it('boxes letters where recognition has told their places', () => {
  const word = { text: 'il@wow', x: 40, y: 10, width: 60, height: 16, letters: [40, 43, 46, 60, 75, 85] };
  const { spans } = lineSpans({ text: word.text, words: [word] });
  expect(spanBox(spans, 2, 3)).toEqual({ x: 43, y: 7, width: 20, height: 22 });
});

const ADDRESS = { text: 'W.Hammer@illi.it', x: 78, y: 88, width: 138, height: 16 };
const ON_ITS_SIDE = { ...ADDRESS, x: 317, width: 16, height: 138 };

it.each([
  ['never told', ADDRESS],
  [
    'told out of order',
    { ...ADDRESS, letters: [78, 87, 95, 110, 120, 136, 130, 138, 167, 156, 184, 188, 197, 202, 206, 210] },
  ],
  ['told for another text', { ...ADDRESS, letters: [78, 87] }],
  ['all in one column', { ...ON_ITS_SIDE, letters: ADDRESS.text.split('').map(() => 317) }],
])('hides the whole word where the places of its letters were %s', (_, word) => {
  const lines = [{ text: word.text, words: [word] }];
  const areas = findTextAreas(lines, 'hammer');
  const { x, y, width, height } = word;
  expect(areas).toEqual([{ x: x - 3, y: y - 3, width: width + 6, height: height + 6 }]);
  // Neither is any of it kept as text, even under a blur that is shorter than the word.
  const start = { ...areas[0]!, width: Math.min(width, 40), height: Math.min(height, 40) };
  for (const blur of [areas[0]!, start]) expect(readableText(lines, [blur])[0]!.text).toBe('•'.repeat(16));
  const rowBelow = { ...areas[0]!, y: y + height - 3 };
  expect(readableText(lines, [rowBelow])).toEqual(lines);
});

it('keeps as text the letters beside a blur that hides a part of a word', () => {
  const lines = [line('name: secret, name:secret')];
  const blurs = findTextAreas(lines, 'secret');
  expect(readableText(lines, blurs)[0]!.text).toBe('name: ••••••, name:••••••');
});

describe('findTextAreas', () => {
  it('takes what two readings of a picture found in the same place for one text', () => {
    const lines = [line('Margaret Hamilton'), line('Margaret Hamilton', 12), line('Hamilton', 36)];
    expect(boxes(lines, 'Hamilton')).toEqual([{ ...box(9, 17), height: 24 }, box(0, 8, 36)]);
  });

  it('finds words that follow each other within a line', () => {
    const lines = [line('Dear Ada Lovelace, Ada'), line('ada lovelace', 40), line('Lovelace', 70)];
    expect(boxes(lines, ' ada   lovelace ')).toEqual([box(5, 17), box(0, 12, 40)]);
    expect(boxes(lines, 'Ada Lovelace', { matchCase: true })).toEqual([box(5, 17)]);
    expect(boxes(lines, '  ')).toEqual([]);
  });

  it.each([
    ['Marta Lindqvist', 'done.html?n=Marta+Lindqvist&e=1', 12, 27],
    ['Marta Lindqvist', 'a/marta%20lindqvist/', 2, 19],
    ['Marta Lindqvist', 'marta.lindqvist@shop.example', 0, 15],
    ['Marta Lindqvist', 'cv_Marta_Lindqvist.pdf', 3, 18],
    ['Marta Lindqvist', '?n=Marta+Lindqvlst', 3, 18],
    ['ada@shop.example', '?e=ada%40shop.example', 3, 21],
    ['Olga Berg', '?n=0lga+Berg', 3, 12],
  ])('finds “%s” as addresses and files write it: “%s”', (query, text, start, end) => {
    expect(boxes([line(text)], query)).toEqual([box(start, end)]);
  });

  it.each([
    ['Marta Lindqvist', 'MartaLindqvist'],
    ['Ada', 'A+da'],
  ])('does not take “%s” for a part of “%s”', (query, text) => {
    expect(boxes([line(text)], query)).toEqual([]);
  });

  it.each([
    ['1.384,45 €', '1.384,45€'],
    ['$ 17,411.20', '$17,411.20'],
    ['+43 1 5321880', '+43 15321880'],
    ['AB 12 34 56 C', 'AB123456C'],
    ['1 204', '1204'],
    ['Lindenallee 47', 'Lindenalleen 47'],
    ['Petersen – Berg', 'Petersen — Berg'],
  ])('finds %s that was read as %s', (query, read) => {
    expect(boxes([line(read)], query)).toEqual([box(0, read.length)]);
  });

  it('takes whole words only when asked', () => {
    const lines = [line('cat, cats _cat_ (c.t)')];
    expect(boxes(lines, 'cat')).toHaveLength(3);
    expect(boxes(lines, 'cat', { wholeWord: true })).toEqual([box(0, 3), box(11, 14)]);
    expect(boxes(lines, 'c.t')).toEqual([box(17, 20)]);
  });
});

describe('a word with a misread letter', () => {
  it.each([
    ['Wilhelmina', 'Withelmina', true],
    ['Müller', 'Miiller', true],
    ['Anna Keller', 'Anna Kelier,', true],
    ['Jürgen Pfeiffer', 'biirgen Pfeiffer', true],
    ['Thomas Müller', 'Thomas Wagner', false],
    ['Maria Schmidt', 'Maria Schneider', false],
    ['Keller', 'Kelter', true],
    ['Keller', 'Fellerin', false],
    ['Keller', 'Kelfes', false],
    ['Baker', 'Bakers', true],
    ['Anna', 'Arna', false],
    ['PO-12345', 'PO-12346', false],
    ['order12', 'order13', false],
  ])('“%s” is found in “%s”: %s', (query, text, isFound) => {
    expect(boxes([line(text)], query)).toHaveLength(isFound ? 1 : 0);
  });

  it.each([{ matchCase: true }, { wholeWord: true }])('is not looked for with %o', (options) => {
    expect(boxes([line('Withelmina')], 'Wilhelmina', options)).toEqual([]);
  });

  // As OCR with English data reads these names in common fonts.
  it.each([
    ['Jörg Müller', 'Jorg Miiller', 'JORG MULLER', 'J6rg Miller'],
    ['Mühlenstraße 12', 'MihlenstralRe 12', 'MuhlenstraBe 12', 'MUHLENSTRASSE 12'],
    ['Schützenstraße 9', 'Schiitzenstralle 9', 'Schutzenstral3e 9', 'Schitzenstrafie 9'],
    ['Rita Süßmuth', 'Rita SiBmuth', 'Rita StiBmuth'],
    ['heinz groß', 'Heinz GroR', 'Heinz Grof3', 'Heinz Gro'],
    ['Bär', 'Bar', 'Bér'],
    ['Łódź', 'Lodz'],
    ['Muñoz', 'Mufioz', 'Muiioz'],
    ['Søren Kjærgård', 'Seren Kjeergard'],
    ['Rue de l’Église 14', "Rue de I'Eglise 14"],
    ['DE03 3704', 'DEO3 3704'],
    ['K-4060', 'K-406O'],
  ])('“%s” is found in its usual readings', (query, ...readings) => {
    expect(readings.filter((text) => boxes([line(text)], query).length !== 1)).toEqual([]);
  });

  it.each([
    ['Mühlenstraße 12', 'MuhlenstraBe 13'],
    ['Voß', 'vor'],
    ['Bär', 'Toolbar'],
    ['Schön', 'deutschen'],
    ['Sören', 'seven waren'],
    ['Füßen', 'allen filed'],
    ['ß', 'a . - b'],
    ['DE03 3704', 'DE08 3704'],
    ['A4', 'AA'],
  ])('“%s” is not taken for “%s”', (query, text) => {
    expect(boxes([line(text)], query)).toEqual([]);
  });

  it('hides all that was read for its last letter', () => {
    expect(boxes([line('StrauB3 Grof3')], 'Strauß')).toEqual([box(0, 7)]);
  });

  // The frame of a spreadsheet's selected cell touches the letters.
  it.each([
    ['Riitta Peiffer', 'Riiaen Peiffer', true],
    ['Riitta Peiffer', 'Oskar Peiffer', false],
    ['riitta peiffer', 'Riiaen Peiffer', false],
    ['Ann Lee', 'Ada Lee', false],
  ])('“%s” is found in “%s” by its other name: %s', (query, text, isFound) => {
    expect(boxes([line(text)], query)).toEqual(isFound ? [box(0, text.length)] : []);
  });
});

it('finds sensitive values through misread characters', () => {
  expect(findSensitiveAreas([line('no: S5S—45—6789')], ['ssn', 'email'])).toEqual([
    { kind: 'ssn', text: '555-45-6789', bounds: box(4, 15) },
  ]);
});

describe('findTypedAreas', () => {
  const typed = (text: string, ...lines: string[]) =>
    findTypedAreas(
      lines.map((content) => line(content)),
      [{ text, kind: 'card' }],
    ).map((area) => area.bounds);

  it('ignores separators and case', () => {
    expect(typed('AB-12 cd', 'code ab12-CD!', 'none', 'ab12cd')).toEqual([box(5, 12), box(0, 6)]);
  });

  it('reaches over the characters that recognition lost', () => {
    expect(typed('4111 1111 1111 1234', 'xx 1111 1111 1234')).toEqual([box(-2, 17)]);
    expect(typed('4111 1111 1111 1234', '4111 1111 1111 x')).toEqual([box(0, 19)]);
  });

  it('needs enough characters to go by', () => {
    expect(typed('a-1', 'a-1')).toEqual([]);
    expect(typed('ab12x', 'ab12')).toEqual([]);
    expect(typed('4111 1111 1111 1234', '1111 1234')).toEqual([]);
  });

  it('keeps its place after letters that grow when made small', () => {
    expect(typed('secret', 'İİİ secret')).toEqual([box(4, 10)]);
  });
});
