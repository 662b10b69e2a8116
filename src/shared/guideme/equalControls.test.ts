import { expect, it } from 'vitest';
import { centerOf } from '../rects';
import { HIDDEN } from '../sensitive/readableText';
import { recordedAmong } from './equalControls';

interface Person {
  name: string;
  about: string[];
}

const person = (name: string, ...about: string[]): Person => ({ name, about });
const ADA = person('Ada Lovelace', 'Admin');
const ALAN = person('Alan Turing', 'User');
const GRACE = person('Grace Hopper', 'User');
const EDSGER = person('Edsger Dijkstra', 'Admin');
const PEOPLE = [ADA, ALAN, GRACE, EDSGER];

const text = (text: string, x: number, y: number) => ({
  text,
  bounds: { x, y, width: 8 * text.length, height: 16 },
});

/** A list or a row of cards, each of which has a "Delete" button behind its texts, and maybe another button behind that. */
function screen(
  people: readonly Person[],
  { top = 100, cards = false, more = false, nameLast = false } = {},
) {
  const parts = people.map(({ name, about }, index) => {
    const [x, y] = cards ? [200 * index, top] : [0, top + 30 * index];
    const texts = (nameLast ? [...about, name] : [name, ...about]).map((told, place) =>
      cards ? text(told, x, y + 30 * place) : text(told, x + 200 * place, y),
    );
    const bounds = cards
      ? { x: x + 110, y: y + 60, width: 60, height: 20 }
      : { x: 900, y: y - 2, width: 60, height: 20 };
    const others = more ? [text('Share', 980, y)] : [];
    return { texts, control: { name, bounds }, others };
  });
  const shown = parts.flatMap(({ texts, control, others }) => [
    ...texts,
    { text: 'Delete', bounds: control.bounds },
    ...others,
  ]);
  return { controls: parts.map(({ control }) => control), shown: [text('Members', 0, top - 40), ...shown] };
}

/** The screenshot of that screen, in which Alan's button was clicked. */
function recorded({ controls, shown }: ReturnType<typeof screen>, read = (text: string) => text) {
  const lines = shown.map(({ text, bounds }) => {
    let at = bounds.x;
    const words = text.split(' ').map((word) => {
      const placed = { ...bounds, text: read(word), x: at, width: 8 * word.length };
      at += placed.width + 8;
      return placed;
    });
    return { text: words.map((word) => word.text).join(' '), words };
  });
  return { bounds: controls.find(({ name }) => name === ALAN.name)!.bounds, lines };
}

const hidden = (word: string) => (/^(Delete|Members|Share)$/.test(word) ? word : HIDDEN.repeat(word.length));
const misread = (word: string) => word.replace('uri', 'nri');
const badlyMisread = (word: string) => word.replace('uring', 'nnrg');
const onlyRole = (word: string) => (word === 'User' ? word : word === 'Turing' ? 'Of' : hidden(word));
const now = (...people: Person[]) => people;

interface Look {
  read?: typeof misread;
  cards?: boolean;
  more?: boolean;
  nameLast?: boolean;
}

it.each([
  ['below a notice that came since', screen(PEOPLE, { top: 145 }), {}, ALAN],
  ['in another order', screen(now(GRACE, EDSGER, ADA, ALAN)), {}, ALAN],
  ['in a row that says something else by now', screen(now(GRACE, person(ALAN.name, 'Admin'), ADA)), {}, ALAN],
  [
    'in a row whose first text has changed, before the name',
    screen(now(GRACE, person(ALAN.name, 'Guest'), ADA, EDSGER), { nameLast: true }),
    { nameLast: true },
    ALAN,
  ],
  ['though its row was misread', screen(now(GRACE, ADA, ALAN)), { read: misread }, ALAN],
  ['though its name was badly misread', screen(PEOPLE), { read: badlyMisread }, ALAN],
  [
    'by all that is not hidden in its row, which goes on behind it',
    screen(now(EDSGER, ADA, ALAN), { more: true }),
    { more: true, read: onlyRole },
    ALAN,
  ],
  ['on a card', screen(now(EDSGER, ADA, ALAN), { cards: true }), { cards: true }, ALAN],
  ['nowhere once its row has gone', screen(now(ADA, GRACE, EDSGER)), {}, null],
  [
    'nowhere among other people',
    screen(now(person('Kurt Gödel', 'Guest'), person('Emmy Noether', 'Guest'))),
    {},
    null,
  ],
  [
    'nowhere among other people, of whom one has the same role before the name',
    screen(now(person('Kurt Gödel', 'User'), person('Emmy Noether', 'Guest')), { nameLast: true }),
    { nameLast: true },
    null,
  ],
  ['by its place where its row is hidden', screen(PEOPLE), { read: hidden }, ALAN],
  ['by the place that has moved with the heading', screen(PEOPLE, { top: 145 }), { read: hidden }, ALAN],
])(
  'finds the recorded one of equal controls %s',
  (_, { controls, shown }, { read, ...form }: Look, expected) => {
    const found = recordedAmong(controls, shown, recorded(screen(PEOPLE, form), read));
    expect(found?.name).toBe(expected?.name);
  },
);

const KURT = person('Kurt Gödel');
const EMMY = person('Emmy Noether');

it.each([
  ['in a list of names', now(ADA, ALAN, GRACE), now(KURT, ALAN, EMMY, ADA), ALAN],
  ['nowhere in a list of other names', now(ADA, ALAN, GRACE), now(KURT, EMMY, ADA), null],
  ['nowhere in a list of other names, whose first row was recorded', now(ALAN, ADA), now(KURT, EMMY), null],
])('finds the recorded one %s with other buttons', (_, before, after, expected) => {
  const [old, { controls, shown }] = [before, after].map((people) =>
    screen(
      people.map(({ name }) => person(name, 'Member', 'Active')),
      { more: true },
    ),
  ) as [ReturnType<typeof screen>, ReturnType<typeof screen>];
  expect(recordedAmong(controls, shown, recorded(old))?.name).toBe(expected?.name);
});

it('goes by no other text that is the same by chance', () => {
  const before = screen(
    now(person(ADA.name, 'Oslo', '3 May', 'Paid'), person(ALAN.name, 'Bath', '7 Jun', 'Open')),
  );
  const find = (...people: Person[]) => {
    const { controls, shown } = screen(people);
    return recordedAmong(controls, shown, recorded(before))?.name;
  };
  const emmy = person(EMMY.name, 'Rome', '2 Oct', 'Open');
  expect(find(emmy, person(ALAN.name, 'Bath', '9 Oct', 'Closed'))).toBe(ALAN.name);
  expect(find(person(EMMY.name, 'Rome'), person(KURT.name, 'Bath'))).toBeUndefined();
});

it('finds the row in which a blank was not read, as it was in others', () => {
  const people = now(person('Ada Lovelace', 'Level 1'), person(ALAN.name, 'Level 1'));
  const { controls, shown } = screen(people);
  const { bounds, lines } = recorded({ controls, shown });
  const last = lines.findLastIndex(({ text }) => text === 'Level 1');
  lines[last] = { text: 'Level1', words: [{ ...shown[last]!.bounds, text: 'Level1' }] };
  expect(recordedAmong(controls, shown, { bounds, lines })?.name).toBe(ALAN.name);
});

it('finds the row though what all rows say was read right in another one only', () => {
  const people = PEOPLE.map(({ name }) => person(name, 'Edit'));
  const { controls, shown } = screen(people);
  const { bounds, lines } = recorded({ controls, shown });
  const read = lines.map((line, index) => {
    const isMisread = line.text === 'Edit' && index !== 2;
    return isMisread ? { text: '(ea)', words: [{ ...line.words[0]!, text: '(ea)' }] } : line;
  });
  expect(recordedAmong(controls, shown, { bounds, lines: read })?.name).toBe(ALAN.name);
});

it('takes the first of two that stand in one place, as a link in a button of the same name', () => {
  const recorded = { bounds: { x: 100, y: 100, width: 60, height: 20 }, lines: [] };
  const controls = [{ bounds: recorded.bounds }, { bounds: { ...recorded.bounds, width: 58 } }];
  expect(recordedAmong(controls, [text('Title', 0, 50)], recorded)).toBe(controls[0]);
});

it('takes no control that stands between two recorded places', () => {
  const { controls } = screen(PEOPLE, { top: 115 });
  const { bounds } = recorded(screen(PEOPLE));
  expect(centerOf(controls[0]!.bounds).y).toBeLessThan(centerOf(bounds).y);
  expect(recordedAmong(controls, [], { bounds, lines: [] })).toBeNull();
});
