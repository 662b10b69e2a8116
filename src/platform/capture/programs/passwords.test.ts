import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { DesktopWindow } from '../screen/windows';
import { describeElement } from './element';
import { filledAt, filledPasswordsIn, lookForPasswords } from './passwords';
import { RELATION, ROLE, rolesOf, STATE } from './roles';
import { type Part, play, program, ROOT, ref } from './testProgram';

vi.mock('./bus', () => import('./testProgram'));

const PAGE: Part = { parent: 'browser', role: ROLE.documentWeb, bounds: [0, 0, 900, 600], address: '' };
const PLACE = { x: 100, y: 100, width: 200, height: 20 };
const placement = { x: 0, y: 0, scale: 1 };

let window: DesktopWindow;

beforeEach(() => {
  const parts: Record<string, Part> = {
    browser: { ...PAGE, parent: ROOT, role: ROLE.window, name: 'browser' },
    page: PAGE,
    Key: {
      parent: 'page',
      name: 'Key',
      role: ROLE.passwordText,
      bounds: Object.values(PLACE),
      attributes: { id: 'key' },
      text: '••••••',
    },
  };
  window = play({ toolkit: 'Chromium', parts, window: { title: 'browser' } });
});

afterEach(() => {
  vi.useRealTimers();
});

/** Takes the field for a password away, alone or with its page, and shows another one. */
function replaceKey(change: Partial<Part>): void {
  const { Key, ...others } = program.parts;
  program.parts = { ...others, shown: { ...Key!, role: ROLE.text, text: 'Pear-Tin-7', ...change } };
  // A browser keeps a page for the way back, whose parts still say that they are showing.
  if (change.parent === 'next')
    Object.assign(program.parts, { Key, next: PAGE, page: { ...PAGE, listedBy: '' } });
}

const FOLLOWERS: [what: string, isPassword: boolean, change: Partial<Part>][] = [
  ['the same field with letters', true, {}],
  ['one whose label names its button', true, { name: 'Hide key' }],
  ['the same one on a page that has moved', true, { name: 'Hide key', bounds: [100, 160, 200, 20] }],
  ['the same one of a page that has loaded anew', true, { parent: 'next', bounds: [100, 160, 200, 20] }],
  ['one that is called so', true, { name: 'New password *', bounds: [100, 130, 200, 20], attributes: {} }],
  ['one that its page calls so', true, { name: 'Secret', attributes: { id: 'login-password2' } }],
  ['an editor with a file of that name', false, { name: 'passwd', states: [STATE.showing, STATE.multiLine] }],
  ['another one beside it', false, { name: 'User', bounds: [100, 130, 200, 20], attributes: {} }],
  ['the next question in its place', false, { name: 'Town' }],
  [
    'another one in its place on the next page',
    false,
    { parent: 'next', name: 'Key figure', attributes: {} },
  ],
];

it.each(FOLLOWERS)(
  'follows a field for passwords that went: %s is one: %s',
  async (_, isPassword, change) => {
    await lookForPasswords(window);
    replaceKey(change);
    expect(await describeElement(ref('shown'), placement)).toMatchObject({ controlType: 'Edit', isPassword });
    expect(await filledPasswordsIn(window, 1000)).toHaveLength(isPassword ? 1 : 0);
  },
);

it('follows a field that was last seen when it was just going', async () => {
  await lookForPasswords(window);
  program.parts.going = { ...PAGE, listedBy: 'page', role: ROLE.panel, parent: 'nowhere' };
  Object.assign(program.parts.Key!, { parent: 'going', bounds: [0, 0, 0, 0] });
  await lookForPasswords(window);
  replaceKey({ parent: 'page', name: 'Hide key', bounds: Object.values(PLACE), attributes: {} });
  expect(await filledPasswordsIn(window, 1000)).toEqual([PLACE]);
});

it('follows a field whose label went before it', async () => {
  await lookForPasswords(window);
  Object.assign(program.parts.Key!, { name: '', attributes: {} });
  await lookForPasswords(window);
  replaceKey({ parent: 'next', name: 'Key', bounds: [100, 160, 200, 20] });
  expect(await filledPasswordsIn(window, 1000)).toHaveLength(1);
});

it('takes no field for one that went long ago', async () => {
  await lookForPasswords(window);
  const { Key, ...others } = program.parts;
  program.parts = { ...others, User: { ...Key!, role: ROLE.text, name: 'User' } };
  await lookForPasswords(window);
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.advanceTimersByTime(4000);
  program.parts.later = { ...Key!, role: ROLE.text };
  expect(await filledPasswordsIn(window, 1000)).toEqual([]);
});

it.each([
  ['that is tied to it', true],
  ['beside it', false],
])('knows the next question in the place of a password by the label %s', async (_, isTied) => {
  const tiedTo = (label: string): Part['relations'] => (isTied ? [[RELATION.labelledBy, [label]]] : []);
  const field: Part = { ...program.parts.Key!, name: '', attributes: {} };
  const label = { parent: 'page', role: ROLE.label, bounds: [20, 100, 60, 20] };
  program.parts.Key = { ...field, relations: tiedTo('before') };
  program.parts.before = { ...label, name: 'Key' };
  await lookForPasswords(window);
  delete program.parts.before;
  program.parts.after = { ...label, name: 'Town' };
  replaceKey({ relations: tiedTo('after') });
  expect(await filledPasswordsIn(window, 1000)).toEqual([]);
  expect(await describeElement(ref('shown'), placement)).toMatchObject({ label: 'Town', isPassword: false });
});

it.each<[what: string, change: Partial<Part>, count: number]>([
  ['dots', {}, 1],
  ['letters', { text: 'Pear-Tin-7' }, 1],
  ['letters once its page has changed it', { text: 'Pear-Tin-7', role: ROLE.text }, 1],
  ['nothing', { text: '' }, 0],
])('covers a field for passwords that shows %s', async (_, change, count) => {
  await lookForPasswords(window);
  Object.assign(program.parts.Key!, change);
  expect(await filledPasswordsIn(window, 1000)).toEqual(Array(count).fill(PLACE));
});

it('covers the last known places when the window does not answer', async () => {
  await lookForPasswords(window);
  program.beforeAnswer = () => new Promise(() => {});
  expect(await filledPasswordsIn(window, 50)).toEqual([PLACE]);
  expect(await filledPasswordsIn({ ...window, handle: 0 }, 50)).toEqual([]);
});

it('still knows a field that a busy program does not tell of in time', async () => {
  await lookForPasswords(window);
  program.beforeAnswer = async (path) => path === 'Key' && new Promise(() => {});
  expect((await lookForPasswords(window)).fields).toMatchObject([{ bounds: PLACE, isEmpty: false }]);
  expect((await lookForPasswords({ ...window, title: 'Welcome' })).fields).toEqual([]);
});

it.each<[what: string, before: string, after: string | null, typedMs: number, title: string, count: number]>([
  ['a field that the press took away', '••••', null, -1000, 'browser', 1],
  ['one that was filled since the look before', '', null, 1000, 'browser', 1],
  ['no empty one that the press took away', '', null, -1000, 'browser', 0],
  ['no empty one beside the one that was typed into', '', '', 1000, 'browser', 0],
  ['none of the page before', '••••', null, -1000, 'Welcome', 0],
])('covers at a press %s', async (_, text, later, typedMs, title, count) => {
  program.parts.Key!.text = text;
  const before = await lookForPasswords(window);
  if (later === null) delete program.parts.Key;
  const after = await lookForPasswords(window);
  expect(filledAt(before, after, { ...window, title }, before.at + typedMs)).toHaveLength(count);
});

it.each([
  ['/done?user=olga&password=Sommer77', 1],
  ['/start?tab=overview', 0],
])('covers the address bar while it shows a password: %s', async (path, count) => {
  const address = `http://shop.example${path}`;
  const bounds = [100, 10, 500, 20];
  program.parts = {
    [ROOT]: program.parts[ROOT]!,
    browser: program.parts.browser!,
    bar: { parent: 'browser', role: rolesOf('Edit').at(-1)!, bounds, text: address.slice(7) },
    page: { ...PAGE, address },
  };
  expect(await filledPasswordsIn(window, 1000)).toHaveLength(count);
});
