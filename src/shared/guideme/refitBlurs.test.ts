import { expect, test } from 'vitest';
import type { BlurMark } from '../annotations';
import type { OcrLine, OcrWord } from '../capture';
import { covers, growRect } from '../rects';
import { readableText } from '../sensitive/readableText';
import { refitBlurs } from './refitBlurs';

const STILL = { x: 0, y: 0 };

/** Ten pixels a letter. */
const word = (text: string, x: number, y: number): OcrWord => ({
  text,
  x,
  y,
  width: 10 * text.length,
  height: 20,
  letters: Array.from(text, (_, at) => x + 10 * at),
});

/** Each line as its place and its text. */
const reading = (...lines: [x: number, y: number, text: string][]) => ({
  lines: lines.map(([left, y, text]): OcrLine => {
    let x = left;
    const words = text.split(' ').map((part) => {
      const placed = word(part, x, y);
      x += 10 * (part.length + 1);
      return placed;
    });
    return { text, words };
  }),
});

/** A row every 40 pixels. */
const list = (texts: readonly string[], x = 100) =>
  reading(...texts.map((text, at) => [x, 100 + 40 * at, text] as [number, number, string]));

const blur = (x: number, y: number, width: number, id = 'b'): BlurMark => {
  return { kind: 'blur', id, reason: 'manual', x, y, width, height: 30 };
};

const BEFORE = reading(
  [100, 100, 'Customer Anna Keller'],
  [100, 200, 'Status open'],
  [100, 300, 'Later open'],
  [100, 400, '• Otter'],
  [100, 600, 'Code: K7Q'],
);

test.each([
  [
    'text that stands elsewhere',
    [blur(185, 95, 120)],
    reading([400, 250, 'Customer Anna Keller'], [400, 350, 'Status open']),
    [{ id: 'b', x: 485, y: 245, width: 120 }],
    true,
  ],
  [
    'text that shows more often than before',
    [blur(185, 95, 120)],
    reading([100, 100, 'Customer Anna Keller'], [500, 700, 'Mail to Anna Keller']),
    [
      { id: 'b', x: 185, y: 95 },
      { x: 577, width: 116 },
    ],
    true,
  ],
  [
    'another name in its place',
    [blur(185, 95, 120)],
    reading([150, 130, 'Customer Omar Haddad'], [150, 230, 'Status open']),
    [{ id: 'b', x: 235, y: 125 }],
    false,
  ],
  [
    'a word that stands in sight elsewhere, and no longer in its place',
    [blur(165, 195, 50)],
    reading([100, 100, 'Customer Anna Keller'], [100, 200, 'Status done'], [100, 300, 'Later open']),
    [{ id: 'b', x: 165, y: 195 }],
    false,
  ],
  [
    'the text behind a bullet',
    [blur(115, 395, 70)],
    reading([300, 400, 'Otter and so on'], [300, 500, 'Status open']),
    [{ id: 'b', x: 295, y: 395 }],
    true,
  ],
  [
    'a short code in another row',
    [blur(155, 595, 40)],
    reading([100, 100, 'Customer Anna Keller'], [100, 400, 'Code: K7Q']),
    [{ id: 'b', x: 155, y: 395 }],
    true,
  ],
  ['no text', [blur(600, 600, 50)], BEFORE, [{ id: 'b', x: 600, y: 600 }], false],
] as const)('a blur that was drawn finds %s', (_, blurs, now, expected, sure) => {
  const refitted = refitBlurs(blurs, { before: BEFORE, now }, { x: 7, y: 7 });
  expect(refitted.blurs).toMatchObject(expected);
  expect(refitted.blurs).toHaveLength(expected.length);
  expect(refitted.sure).toBe(sure);
});

test.each([
  ['as it was', ['Anna 7.50', 'Lena 7.50', 'Omar 9.20', 'Ines 4.80'], ['Anna 7.50'], true],
  ['sorted', ['Omar 9.20', 'Lena 7.50', 'Ines 4.80', 'Anna 7.50'], ['Anna 7.50'], true],
  ['turned around', ['Lena 7.50', 'Anna 7.50', 'Omar 9.20', 'Ines 4.80'], ['Anna 7.50'], true],
  ['without it', ['Omar 9.20', 'Lena 7.50', 'Ines 4.80', 'Olaf 7.50'], [], false],
])('an amount that also stands in sight is hidden in a list %s', (_, rows, hidden, sure) => {
  const before = list(['Anna 7.50', 'Lena 7.50', 'Omar 9.20', 'Ines 4.80']);
  const now = list(rows);
  const refitted = refitBlurs([blur(145, 95, 50)], { before, now }, STILL);
  const isHidden = ({ words }: OcrLine) =>
    refitted.blurs.some((mark) => covers(growRect(mark, 2), words[1]!));
  expect(now.lines.filter(isHidden).map(({ text }) => text)).toEqual(hidden);
  expect(refitted.sure).toBe(sure);
});

const SEEDS = Array.from({ length: 40 }, (_, seed) => seed + 1);
/** Gives numbers below `most`, the same for each seed. */
const randomFrom = (seed: number) => {
  let random = seed * 7919;
  return (most: number) => {
    random = (random * 48_271) % 2_147_483_647;
    return random % most;
  };
};

const FILES = ['Contact Anna Keller', 'anna_keller.pdf', 'Mail to example/anna-keller'];

test.each([
  ['as they were', FILES, [0]],
  ['with a new one', [...FILES, 'Copy', 'anna-keller.png'], [0]],
  ['but for one that the name replaces', ['Contact Omar Haddad', 'Anna Keller', FILES[2]!], [1]],
])('files and addresses that hold a hidden name stay in sight %s', (_, rows, hidden) => {
  const list = (texts: string[]) =>
    reading(...texts.map((text, at) => [100, 100 + 100 * at, text] as [number, number, string]));
  const uses = { before: list(FILES), now: list(rows) };
  const { blurs } = refitBlurs([blur(175, 95, 120)], uses, STILL);
  expect(blurs.map(({ y }) => Math.floor(y / 95) - 1).toSorted()).toEqual(hidden);
});

test.each(SEEDS)(
  'hidden text stays hidden through many refreshes, and its blurs do not multiply (seed %i)',
  (seed) => {
    const upTo = randomFrom(seed);
    const secrets = ['Falcon', 'Otter 17', 'Anna Keller', '4711'];
    const labels = ['Customer', 'Project', 'Contact', 'Number', 'Remarks', 'Total'];
    const rows = labels.map((label, at) => `${label} ${secrets[at] ?? 'none'}`);
    /** A window somewhere, whose rows are sorted and moved apart. */
    const screen = () => {
      const [x, y, gap] = [upTo(600), upTo(200), 30 + upTo(40)];
      const sorted = rows.toSorted(() => upTo(2) - 0.5);
      if (upTo(3) === 0) sorted.push(`About ${secrets[upTo(secrets.length)]}`);
      return reading(...sorted.map((row, at) => [x, y + at * gap, row] as [number, number, string]));
    };
    let before = reading(...rows.map((row, at) => [40, 40 * at, row] as [number, number, string]));
    let blurs = secrets.map((secret, at) =>
      blur(40 + 10 * (labels[at]!.length + 1) - upTo(4), 40 * at - 5, 10 * secret.length + 8, `b${at}`),
    );
    for (let round = 0; round < 12; round++) {
      const now = screen();
      blurs = refitBlurs(blurs, { before, now }, STILL).blurs;
      const bare = now.lines
        .flatMap((line) => line.words)
        .filter(({ text }) => secrets.some((secret) => secret.split(' ').includes(text)))
        .filter((word) => !blurs.some((mark) => covers(growRect(mark, 2), word)));
      expect(bare.map(({ text }) => text)).toEqual([]);
      expect(blurs.length).toBeLessThanOrEqual(4 * secrets.length);
      before = now;
    }
  },
);

const PEOPLE = reading(
  [100, 100, 'Mark all as read'],
  [100, 200, 'Agnes Thorvald'],
  [400, 200, 'a.thorvald@post.test'],
  [700, 200, 'Heron'],
  [100, 300, 'Mark Hornbostel'],
  [400, 300, 'm.hornbostel@post.test'],
  [700, 300, 'Tern'],
);
const OVER_PEOPLE = [blur(95, 195, 150, 'agnes'), blur(95, 295, 160, 'mark')];
const readableIn = ({ lines }: typeof PEOPLE, blurs: readonly BlurMark[]) =>
  readableText(lines, blurs).map(({ text }) => text.replace(/•[• ]*/, '•'));

test.each([
  [
    'that the left edge of the picture cuts',
    reading(
      [0, 100, 'ark all as read'],
      [0, 200, 'Hornbostel'],
      [220, 200, 'm.hornbostel@post.test'],
      [0, 300, 'lhorvald'],
      [220, 300, 'a.thorvald@post.test'],
    ),
    ['ark all as read', '•', 'm.hornbostel@post.test', '•', 'a.thorvald@post.test'],
  ],
  [
    'that was scrolled sideways',
    reading(
      [100, 100, 'Mark all as read'],
      [100, 200, 'bostel'],
      [350, 200, 'm.hornbostel@post.test'],
      [650, 200, 'Tern'],
      [100, 400, 'horvald'],
      [350, 400, 'a.thorvald@post.test'],
      [650, 400, 'Heron'],
    ),
    ['Mark all as read', '•', 'm.hornbostel@post.test', 'Tern', '•', 'a.thorvald@post.test', 'Heron'],
  ],
  [
    'with the surnames first',
    reading([100, 100, 'Mark all as read'], [100, 200, 'Hornbostel, Mark'], [100, 300, 'Thorvald, Agnes']),
    ['Mark all as read', '•', '•'],
  ],
])('names are hidden again, and nothing else, in a sorted list %s', (_, now, readable) => {
  const { blurs } = refitBlurs(OVER_PEOPLE, { before: PEOPLE, now }, STILL);
  expect(readableIn(now, blurs)).toEqual(readable);
});

test('a name that gets another order is hidden, and not the texts beside it', () => {
  const before = reading([100, 200, 'Malmo'], [250, 200, 'Lindqvist, Oskar'], [460, 200, 'Utrecht']);
  const now = reading([100, 200, 'Malmo'], [250, 200, 'Oskar Lindqvist'], [460, 200, 'Utrecht']);
  const { blurs } = refitBlurs([blur(245, 195, 180, 'name')], { before, now }, STILL);
  expect(readableIn(now, blurs)).toEqual(['Malmo', '•', 'Utrecht']);
});

test.each([
  [
    'where a namesake stood in sight',
    ['Customers', 'Brandt, Anna', 'Haddad, Paolo', 'Marchetti, Anna', 'Marchetti, Ines'],
    ['Customers', 'Anna Brandt', 'Anna Marchetti', 'Ines Marchetti', 'Paolo Haddad'],
    100,
  ],
  [
    'where one row ends and the next begins like the name',
    ['Ines Lindqvist', 'Ines Marchetti', 'Paolo Marchetti'],
    ['Lindqvist, Ines', 'Marchetti, Ines', 'Marchetti, Paolo'],
    100,
  ],
  ['at the edge of the picture', ['Haddad, Ines', 'Marchetti, Ines'], ['Ines Haddad', 'Ines Marchetti'], 2],
])('only a name that gets another order is hidden %s', (_, rows, turned, x) => {
  const isName = (row: string) => ['Marchetti, Ines', 'Ines Marchetti'].includes(row);
  const now = list(turned, x);
  const mark = blur(95, 95 + 40 * rows.findIndex(isName), 160);
  const { blurs } = refitBlurs([mark], { before: list(rows), now }, STILL);
  expect(readableIn(now, blurs)).toEqual(turned.map((row) => (isName(row) ? '•' : row)));
});

test('no part of a name stays readable that goes on in the next row in another order', () => {
  const rows = ['Marchetti,', 'Ines', 'Haddad, Paolo'];
  const [before, now] = [list(['Ines Marchetti', 'Paolo Haddad']), list(rows)];
  const { blurs } = refitBlurs([blur(95, 95, 150)], { before, now }, STILL);
  expect(readableIn(now, blurs)).toEqual(['•', '•', 'Haddad, Paolo']);
});

test('no part of a name stays readable that no longer goes on in the next row', () => {
  const before = list([
    'Anna Brandt',
    'Donatella',
    'Brandt',
    'Donatella',
    'Haddad',
    'Oskar Brandt',
    'Oskar Haddad',
  ]);
  const now = list(['Anna Brandt', 'Donatella Brandt', 'Donatella Haddad', 'Oskar Brandt', 'Oskar Haddad']);
  const mark = { ...blur(95, 215, 110), height: 70 };
  const { blurs } = refitBlurs([mark], { before, now }, STILL);
  expect(readableIn(now, blurs)[2]).toBe('•');
});

test.each(SEEDS)(
  'two names that no longer go on in the next row are hidden, both under one blur (seed %i)',
  (seed) => {
    const upTo = randomFrom(seed);
    const mixed = (texts: string[]) => texts.toSorted(() => upTo(2) - 0.5);
    const people = mixed(
      ['Ana', 'Leonie', 'Yusuf'].flatMap((first) => ['Petrov', 'Winter'].map((last) => `${first} ${last}`)),
    );
    const at = upTo(people.length - 1);
    const sorted = mixed(people);
    const [before, now] = [list(people.flatMap((name) => name.split(' '))), list(sorted)];
    const mark = { ...blur(95, 95 + 80 * at, 100), height: 150 };
    const readable = readableIn(now, refitBlurs([mark], { before, now }, STILL).blurs);
    expect(people.slice(at, at + 2).map((name) => readable[sorted.indexOf(name)])).toEqual(['•', '•']);
  },
);

test.each([0, 2])(
  'beside a column under one blur, the other cells stay in sight with a new row (at %i)',
  (at) => {
    const rows = [
      ['Karl', 'Lena Lorenz'],
      ['Lena', 'Yusuf Brandt'],
    ];
    const table = (cells: string[][]) =>
      reading(
        ...cells.flatMap(([left, right], row): [number, number, string][] => [
          [100, 100 + 40 * row, left!],
          [200, 100 + 40 * row, right!],
        ]),
      );
    const now = table(rows.toSpliced(at, 0, ['Ruth', 'Ida Bauer']));
    const mark = { ...blur(195, 95, 140), height: 70 };
    const { blurs } = refitBlurs([mark], { before: table(rows), now }, STILL);
    const readable = readableIn(now, blurs).filter((text) => !['Ruth', 'Ida Bauer'].includes(text));
    expect(readable.filter((text) => text !== '•')).toEqual(['Karl', 'Lena']);
  },
);

test.each([
  ['that share a row with others', ['Lena Winter', 'Ida Winter', 'Lena Haddad'], ['Lena Haddad']],
  [
    'with a short first row',
    ['Lena Haddad', 'Till Bauer', 'Ana Winter'],
    ['Lena Haddad', 'Till Bauer', 'Ana Winter'],
  ],
])('names in two rows %s are hidden in a list that was turned around', (_, people, hidden) => {
  const rowsOf = (names: string[]) => list(names.flatMap((name) => name.split(' ')));
  const now = rowsOf(people.toReversed());
  const mark = { ...blur(95, 95 + 80 * people.indexOf(hidden[0]!), 90), height: 80 * hidden.length - 10 };
  const { blurs } = refitBlurs([mark], { before: rowsOf(people), now }, STILL);
  const readable = readableIn(now, blurs);
  expect(readable.slice(0, 2 * hidden.length)).toEqual(hidden.flatMap(() => ['•', '•']));
});

test('a part of a text is hidden wherever it stands alone, also after its rows broke elsewhere', () => {
  const [before, now] = [
    list(['Wiebke Harms', 'Lindenweg 48', 'Two days']),
    list(['Wiebke Harms Lindenweg 48', 'Two days', 'Parcel', 'Signed by Wiebke Harms']),
  ];
  const mark = { ...blur(95, 95, 190), height: 70 };
  const { blurs } = refitBlurs([mark], { before, now }, STILL);
  expect(readableIn(now, blurs).join()).not.toMatch(/Wiebke|Harms|Lindenweg|48/);
});

test('a name is hidden whose first row reads like one that is gone, also where it stands whole elsewhere', () => {
  const [before, now] = [
    list(['Petra Lohse', 'Petra Lohse Ackerbeck']),
    list(['Chosen: Petra Lohse Ackerbeck', 'Petra Lohse', 'Ackerbeck']),
  ];
  const { blurs } = refitBlurs([blur(95, 135, 220)], { before, now }, STILL);
  expect(readableIn(now, blurs)).toEqual(['Chosen: •', '•', '•']);
});

test('“Hoffmann” is hidden, and not what is only like it', () => {
  const [before, now] = [
    list(['Hoffmann', 'Hofmann', 'Hoffmanns']),
    list(['Hofmann', 'Hoffmann', 'Hoffmanns']),
  ];
  const { blurs } = refitBlurs([blur(95, 95, 90)], { before, now }, STILL);
  expect(readableIn(now, blurs)).toEqual(['Hofmann', '•', 'Hoffmanns']);
});

test.each([
  ['that is cut off', 'Mark Hornbostel', ['Mark', 'Mark Horn']],
  ['that goes on in the next row', 'Ines Marchetti', ['Ines', 'Haddad', 'Ines', 'Marchetti']],
  ['that is written another way', '0421/556780', ['0421 55 67 80']],
  ['that is gone', 'Anna Keller', ['Omar Haddad']],
])('somebody has to look at a text %s', (_, text, rows) => {
  const [before, now] = [list([text, rows[0]!]), list(rows)];
  expect(refitBlurs([blur(95, 95, 10 * text.length + 10)], { before, now }, STILL).sure).toBe(false);
});

test('a name that is read another way is hidden above its own surname', () => {
  const [before, now] = [list(['Schmitt, Vera', 'Schmitt, Ute']), list(['Schmilt, Vera', 'Schmitt, Ute'])];
  const { blurs } = refitBlurs([blur(95, 95, 140)], { before, now }, STILL);
  expect(readableIn(now, blurs)).toEqual(['•', 'Schmitt, Ute']);
});

test.each(SEEDS)('in a list that is sorted by the other name, the same one is hidden (seed %i)', (seed) => {
  const upTo = randomFrom(seed);
  const people = ['Anna', 'Donatella', 'Ines', 'Paolo']
    .flatMap((first) =>
      ['Brandt', 'Haddad', 'Marchetti'].map((last) => [`${first} ${last}`, `${last}, ${first}`]),
    )
    .filter(() => upTo(3) > 0);
  const [old, next] = upTo(2) === 0 ? [0, 1] : [1, 0];
  const hidden = people[upTo(people.length)]!;
  const [before, now] = [old, next].map((order) => people.map((names) => names[order]!).toSorted());
  const mark = blur(95, 95 + 40 * before!.indexOf(hidden[old]!), 10 * hidden[old]!.length + 10);
  const misread = list(now!.map((name) => name.replaceAll('t', 'l')));
  const readings = { before: list(before!), now: { ...list(now!), extraLines: misread.lines } };
  const { blurs } = refitBlurs([mark], readings, STILL);
  expect(readableIn(readings.now, blurs)[now!.indexOf(hidden[next]!)]).toBe('•');
});

test('a name that gets another order is hidden beside its own surname', () => {
  const [before, now] = [list(['Donatella Brandt Paolo Brandt']), list(['Brandt, Donatella Brandt, Paolo'])];
  const { blurs } = refitBlurs([blur(95, 95, 170)], { before, now }, STILL);
  expect(readableIn(now, blurs)).toEqual(['•Paolo']);
});
