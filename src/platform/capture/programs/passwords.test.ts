import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { PhysicalRect } from '../../types';
import { blankPixels } from '../screen/pixels';
import type { DesktopWindow } from '../screen/windows';
import { describeElement } from './element';
import { passwordPlacesBefore, passwordPlacesIn, shownPasswordsIn, toldPasswords } from './passwordPlaces';
import { listenForMasks, lookForPasswords } from './passwords';
import { RELATION, ROLE, rolesOf, STATE } from './roles';
import { type Part, play, program, ROOT, ref } from './testProgram';
import { isPasswordField } from './tree';

vi.mock('./bus', () => import('./testProgram'));

const screen = { letters: 'Pear-Tin-7' };

vi.mock('../screen/patch', async (load) => ({
  ...(await load<typeof import('../screen/patch')>()),
  patchOf: async (area: PhysicalRect) => {
    const pixels = blankPixels(area.width, area.height);
    for (let at = 0; at < pixels.data.length; at += 4)
      pixels.data[at + 1] = (screen.letters.charCodeAt((at / 16) % screen.letters.length) * 97) % 256;
    return { area, pixels };
  },
}));

const PAGE: Part = { parent: 'browser', role: ROLE.documentWeb, bounds: [0, 0, 900, 600] };
const BROWSER: Part = { ...PAGE, parent: ROOT, role: ROLE.window };
const PAGES: Record<string, Part> = {
  page: { ...PAGE, address: 'file:///page' },
  reloaded: { ...PAGE, address: 'file:///page#top' },
  next: { ...PAGE, address: 'file:///next' },
};
const placement = { x: 0, y: 0, scale: 1 };

let window: DesktopWindow;

afterEach(() => {
  vi.restoreAllMocks();
});

beforeEach(() => {
  screen.letters = 'Pear-Tin-7';
  const parts = {
    browser: { ...BROWSER, name: 'browser' },
    page: { ...PAGES.page! },
    Key: {
      parent: 'page',
      name: 'Key',
      role: ROLE.passwordText,
      bounds: [100, 100, 200, 20],
      attributes: { id: 'key' },
    },
    Show: { parent: 'page', name: 'Show', role: ROLE.pushButton, bounds: [310, 100, 20, 20] },
  };
  window = play({ toolkit: 'Chromium', parts, window: { title: 'browser' } });
});

/** To let a password show, some pages put another field in its place. */
it.each([
  ['a password that a click has let show', 'page', 'Key', 100, true],
  ['a password whose name changes with that', 'page', 'Hide key', 100, true],
  ['a field that says it is for one, though it never hid it', 'page', 'New password *', 130, true],
  ['a field that its page calls so', 'page', 'Secret', 130, true, 'login-password2'],
  ['no editor with a file of that name', 'page', 'passwd', 130, false, '', [STATE.multiLine]],
  ['no other field beside one', 'page', 'User', 130, false],
  ['no next question in the place of one', 'page', 'Town', 100, false],
  ['no field of the next page', 'next', 'Key figure', 100, false],
  ['a password that its page shows once it has loaded anew', 'reloaded', 'Key', 100, true],
  ['no next question of a page that has loaded anew', 'reloaded', 'Town', 100, false],
])('keeps secret %s', async (_, page, name, y, isPassword, id = '', states: number[] = [STATE.editable]) => {
  await lookForPasswords(window);
  delete program.parts.Key;
  delete program.parts.page;
  program.parts[page] = PAGES[page]!;
  const field = { parent: page, name, role: ROLE.text, bounds: [100, y, 200, 20] };
  program.parts.shown = { ...field, attributes: { id }, states: [STATE.showing, STATE.focusable, ...states] };
  expect(await describeElement(ref('shown'), placement)).toMatchObject({ controlType: 'Edit', isPassword });
});

it.each<[what: string, field: Partial<Part>, count: number]>([
  ['a password', { name: 'Your password' }, 1],
  ['no empty field', { name: 'Your password', text: '' }, 0],
  ['no editor', { name: 'passwd', states: [STATE.showing, STATE.multiLine] }, 0],
  ['no other field', { name: 'Key' }, 0],
])('covers on the next page, before anybody clicks on it, %s', async (_, field, count) => {
  await lookForPasswords(window);
  const { browser } = program.parts;
  const shown: Part = {
    parent: 'next',
    role: ROLE.text,
    bounds: [100, 130, 200, 20],
    text: 'Pear-Tin-7',
    ...field,
  };
  program.parts = { [ROOT]: program.parts[ROOT]!, browser: browser!, next: PAGES.next!, shown };
  await lookForPasswords(window);
  expect(await shownPasswordsIn(window)).toHaveLength(count);
});

it.each([
  ['that is tied to it', true],
  ['beside it', false],
])('knows the next question in the place of a password by the label %s', async (_, isTied) => {
  const tiedTo = (label: string): Part['relations'] => (isTied ? [[RELATION.labelledBy, [label]]] : []);
  // Fields of GTK have no names of their own, and some pages give them none.
  const field = { parent: 'page', bounds: [100, 100, 200, 20] };
  const label = { parent: 'page', role: ROLE.label, bounds: [20, 100, 60, 20] };
  program.parts.Key = { ...field, role: ROLE.passwordText, relations: tiedTo('before') };
  program.parts.before = { ...label, name: 'Key' };
  await lookForPasswords(window);
  delete program.parts.Key;
  delete program.parts.before;
  program.parts.after = { ...label, name: 'Town' };
  program.parts.next = { ...field, role: ROLE.text, relations: tiedTo('after') };
  expect(await shownPasswordsIn(window)).toEqual([]);
  expect(await describeElement(ref('next'), placement)).toMatchObject({ label: 'Town', isPassword: false });
});

it('knows the next question in the place of a password whose field was last seen without its name', async () => {
  // Its caption would name the field.
  delete program.parts.Show;
  await lookForPasswords(window);
  program.parts.Key!.name = '';
  await lookForPasswords(window);
  program.parts.next = { ...program.parts.Key!, name: 'Town', role: ROLE.text };
  delete program.parts.Key;
  expect(await describeElement(ref('next'), placement)).toMatchObject({ label: 'Town', isPassword: false });
});

it('keeps secret a password whose field had no place when it was first looked at', async () => {
  const { bounds } = program.parts.Key!;
  program.parts.Key!.bounds = [-1, -1, 0, 0];
  await lookForPasswords(window);
  program.parts.Key!.bounds = bounds;
  expect(await shownPasswordsIn(window)).toEqual([]);
  delete program.parts.Key;
  program.parts.later = { parent: 'page', name: 'Key', role: ROLE.text, bounds };
  expect(await shownPasswordsIn(window)).toHaveLength(1);
});

it.each([
  ['a moment ago', 1000, true],
  ['long ago', 60_000, false],
])('tells a field from one for passwords that went %s', async (_, ms, isPassword) => {
  await lookForPasswords(window);
  delete program.parts.Key;
  await shownPasswordsIn(window);
  program.parts.later = { parent: 'page', name: 'Key figure', role: ROLE.text, bounds: [100, 100, 200, 20] };
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + ms);
  expect(await describeElement(ref('later'), placement)).toMatchObject({ isPassword });
});

const showMoved = (change: Partial<Part>) => () => {
  const { Key, ...others } = program.parts;
  const shown = { ...Key!, text: 'Pear-Tin-7', bounds: [100, 160, 200, 20], ...change };
  program.parts = { ...others, shown };
};

it.each([
  ['one in the window', () => {}, 1],
  ['none while the field is empty', () => Object.assign(program.parts.Key!, { role: ROLE.passwordText }), 0],
  [
    'none while it is hidden',
    () => Object.assign(program.parts.Key!, { role: ROLE.passwordText, text: '●●●●●●●●●●' }),
    0,
  ],
  [
    'one that Firefox shows by its own menu',
    () => Object.assign(program.parts.Key!, { role: ROLE.passwordText, text: 'Pear-Tin-7' }),
    1,
  ],
  [
    'one that Swing shows, but tells as zeros',
    () => Object.assign(program.parts.Key!, { role: ROLE.passwordText, text: '\0'.repeat(10) }),
    1,
  ],
  [
    'none of a page that Chromium keeps for the way back',
    () => Object.assign(program.parts.page!, { listedBy: '' }),
    0,
  ],
  [
    'one that another field shows in its place',
    () => {
      program.parts.shown = { ...program.parts.Key!, name: 'Hide key' };
      delete program.parts.Key;
    },
    1,
  ],
  ['one on a page that has moved', showMoved({}), 1],
  ['one with another label on a page that has moved', showMoved({ name: 'Hide key' }), 1],
  ['no next question on a page that has moved', showMoved({ name: 'Town' }), 0],
  [
    'one that the page shows once it has loaded anew',
    () => {
      program.parts.reloaded = PAGES.reloaded!;
      program.parts.shown = { ...program.parts.Key!, parent: 'reloaded' };
      for (const gone of ['page', 'Key', 'Show']) delete program.parts[gone];
    },
    1,
  ],
  [
    'none of a window beneath',
    () => {
      program.parts.other = { ...BROWSER, name: 'other' };
      program.parts.page!.parent = 'other';
    },
    0,
  ],
])('finds passwords that can be read: %s', async (_, change, count) => {
  await lookForPasswords(window);
  program.parts.Key!.role = ROLE.text;
  change();
  expect(await shownPasswordsIn(window)).toHaveLength(count);
});

it('still looks for a password that a busy program did not tell of at first', async () => {
  await lookForPasswords(window);
  const { Key, ...others } = program.parts;
  program.parts = others;
  vi.useFakeTimers({ toFake: ['Date'] });
  await shownPasswordsIn(window);
  vi.advanceTimersByTime(5000);
  program.beforeAnswer = async (_, question) =>
    question === 'Collection.GetMatches' && vi.advanceTimersByTime(600);
  await shownPasswordsIn(window);
  program.beforeAnswer = async () => {};
  program.parts = { ...others, shown: { ...Key!, name: 'Hide key', role: ROLE.text } };
  const places = await shownPasswordsIn(window);
  vi.useRealTimers();
  expect(places).toHaveLength(1);
});

it.each([
  ['that leaves it to be read', 'dialog', 'Pear-Tin-7', [1, 1, 1, 1]],
  ['that covers it', 'dialog', 'Please wait', [0, 0, 0, 1]],
  ['beside other parts of a page that no longer has it', 'page', 'Welcome, Ada', [0, 0, 0, 1]],
])('follows a password that can be read behind a dialog %s', async (_, parent, letters, expected) => {
  await lookForPasswords(window);
  Object.assign(program.parts.Key!, { role: ROLE.text, text: 'Pear-Tin-7' });
  await shownPasswordsIn(window);
  const { Key, Show, ...others } = program.parts;
  const dialog: Part = { parent: 'page', role: rolesOf('Window')[1]!, bounds: [200, 90, 300, 200] };
  const button: Part = { parent, name: 'Accept', role: ROLE.pushButton, bounds: [300, 250, 60, 20] };
  program.parts = { ...others, dialog, button };
  screen.letters = letters;
  const counts: number[] = [];
  vi.useFakeTimers({ toFake: ['Date'] });
  for (const parts of [program.parts, program.parts, others]) {
    program.parts = parts;
    counts.push((await shownPasswordsIn(window)).length);
    vi.advanceTimersByTime(5000);
  }
  program.parts = { ...others, again: Key! };
  await lookForPasswords(window);
  counts.push((await shownPasswordsIn(window)).length);
  vi.useRealTimers();
  expect(counts).toEqual(expected);
});

it('follows a password through all fields that take its place, from the first click into it', async () => {
  await describeElement(ref('Key'), placement);
  const counts: number[] = [];
  vi.useFakeTimers({ toFake: ['Date'] });
  for (const [before, after, role] of [
    ['Key', 'shown', ROLE.text],
    ['shown', 'hidden', ROLE.passwordText],
    ['hidden', 'shown again', ROLE.text],
  ] as const) {
    vi.advanceTimersByTime(60_000);
    program.parts[after] = { ...program.parts[before]!, role };
    delete program.parts[before];
    counts.push((await shownPasswordsIn(window)).length);
  }
  vi.useRealTimers();
  expect(counts).toEqual([1, 0, 1]);
});

it.each([
  ['does not answer', true, {}, [100]],
  ['has moved and does not answer', true, { bounds: { x: 50, y: 0, width: 900, height: 600 } }, [150]],
  ['shows another page and does not answer', true, { title: 'Welcome' }, []],
  ['is another one and does not answer', true, { handle: 0 }, []],
  ['got the number of a closed one and does not answer', true, { pid: 99 }, []],
  ['tells that the password is hidden', false, {}, []],
])('covers the last known place of a password when the window %s', async (_, isBusy, change, expected) => {
  await lookForPasswords(window);
  if (isBusy) program.beforeAnswer = () => new Promise(() => {});
  const places = await passwordPlacesIn({ ...window, ...change }, 50);
  expect(places.map(({ x }) => x)).toEqual(expected);
});

/** A busy browser may show the letters before it says so. */
it.each<[what: string, ms: number, change: Partial<Part>, count: number, isFilled?: boolean]>([
  ['a password right after a press that may have let it show', 500, { text: '●●●●●●' }, 1],
  ['no password long after such a press', 5000, { text: '●●●●●●' }, 0],
  ['no empty field', 500, { text: '' }, 0],
  ['no field that the picture shows empty', 500, { text: '●●●●●●' }, 0, false],
  ['no next question in the place of a password', 500, { name: 'Town', role: ROLE.text }, 0],
])(
  'covers, though the window tells of none: %s',
  async (_, ms, { name = 'Key', ...change }, count, isFilled = true) => {
    program.parts.Key!.text = '●●●●●●';
    await lookForPasswords(window);
    const { Key, ...others } = program.parts;
    program.parts = { ...others, [name]: { ...Key!, name, ...change } };
    const pressedAt = Promise.resolve(Date.now() - ms);
    expect(await shownPasswordsIn(window)).toEqual([]);
    const before = { at: Date.now() + 1, told: toldPasswords(), pressedAt };
    const places = passwordPlacesBefore(before, window, shownPasswordsIn(window), async () => isFilled);
    expect(await places).toHaveLength(count);
  },
);

it.each([
  ['●●●●●●', 1],
  ['', 0],
])('covers the place of a field that went right after a press when it held "%s"', async (text, count) => {
  program.parts.Key!.text = text;
  await lookForPasswords(window);
  delete program.parts.Key;
  const before = { at: Date.now() + 1, told: toldPasswords(), pressedAt: Promise.resolve(Date.now() - 500) };
  const places = passwordPlacesBefore(before, window, shownPasswordsIn(window), async () => true);
  expect(await places).toHaveLength(count);
});

it('covers no last known place once something else has stood there for a while', async () => {
  await lookForPasswords(window);
  program.parts.Town = { ...program.parts.Key!, name: 'Town', role: ROLE.text };
  delete program.parts.Key;
  vi.useFakeTimers({ toFake: ['Date'] });
  const counts: number[] = [];
  for (const answer of [undefined, new Promise(() => {}), undefined, new Promise(() => {})]) {
    program.beforeAnswer = async () => answer;
    counts.push((await passwordPlacesIn(window, answer ? 50 : 5000)).length);
    vi.advanceTimersByTime(answer ? 5000 : 0);
  }
  vi.useRealTimers();
  expect(counts).toEqual([0, 1, 0, 0]);
});

const CHANGES: [what: string, before: string, after: string, count: number, part?: Partial<Part>][] = [
  ['a password in place of dots', '●●●●●●', 'Pear-Tin-7', 1],
  ['a password in place of asterisks', '********', 'Pear-Tin-7', 1],
  ['no sentence after a parting line', '***', 'All is saved.', 0],
  ['no rating', '●●●●●', '●●○○○', 0],
  ['nothing that somebody writes', '****', '**bold**', 0, { states: [STATE.showing, STATE.editable] }],
  ['a password that was written', '••••', '4711', 1, { states: [STATE.showing, STATE.editable] }],
];

it.each(CHANGES)('finds in a plain text %s', async (_, before, after, count, part) => {
  // As KeePassXC tells of the details below its list.
  const text: Part = {
    parent: 'window',
    role: ROLE.text,
    bounds: [371, 442, 150, 30],
    text: before,
    ...part,
  };
  const own = { states: [STATE.showing, STATE.focusable, STATE.multiLine], ...text };
  const parts = { window: BROWSER, details: own };
  window = play({ toolkit: 'Qt', version: '5.15.8', parts });
  await lookForPasswords(window);
  expect(await shownPasswordsIn(window)).toEqual([]);
  own.text = after;
  expect(await shownPasswordsIn(window)).toHaveLength(count);
});

it('finds a password in place of dots that came up after the last look', async () => {
  const details: Part = { parent: 'browser', role: ROLE.label, bounds: [100, 200, 90, 20], text: '••••••' };
  program.parts.details = details;
  await listenForMasks();
  const change = { name: 'TextChanged', detail: 'insert', value: 0, length: 6, content: details.text };
  program.tell({ source: ref('details'), ...change });
  await expect.poll(() => isPasswordField(ref('details'))).toBe(true);
  details.text = 'Pear-Tin-7';
  expect(await shownPasswordsIn(window)).toHaveLength(1);
});

it('finds a password in place of a field whose page had turned each letter into a dot', async () => {
  const { Key, ...others } = program.parts;
  const states = [STATE.showing, STATE.focusable, STATE.editable];
  const field: Part = { ...Key!, role: ROLE.text, states, text: '' };
  program.parts.Key = field;
  await listenForMasks();
  for (let length = 1; length <= 4; length++) {
    field.text = '•'.repeat(length);
    const change = { name: 'TextChanged', detail: 'insert', value: length - 1, length: 1, content: '•' };
    program.tell({ source: ref('Key'), ...change });
  }
  await expect.poll(() => isPasswordField(ref('Key'))).toBe(true);
  expect(await shownPasswordsIn(window)).toEqual([]);
  program.parts = { ...others, shown: { ...field, text: '4711' } };
  expect(await shownPasswordsIn(window)).toHaveLength(1);
});

it('does not name what a page shows in place of dots', async () => {
  const cell = { parent: 'page', role: ROLE.tableCell, bounds: [100, 200, 90, 20] };
  const textIn = (text: string): Part => ({ ...cell, parent: 'cell', role: ROLE.static, name: text, text });
  program.parts.cell = { ...cell, text: '••••••••' };
  program.parts.dots = textIn('••••••••');
  await lookForPasswords(window);
  delete program.parts.dots;
  program.parts.cell.text = 'Pear-Tin-7';
  program.parts.shown = textIn('Pear-Tin-7');
  expect(await shownPasswordsIn(window)).toHaveLength(1);
  for (const part of ['cell', 'shown'])
    expect(await describeElement(ref(part), placement)).toMatchObject({ label: '', isPassword: true });
});
