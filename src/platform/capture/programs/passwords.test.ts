import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Ref } from './bus';
import { describeElement } from './element';
import { lookForPasswords, passwordPlacesIn, shownPasswordsIn } from './passwords';
import { bits, RELATION, ROLE, STATE } from './roles';

const ROOT = '/org/a11y/atspi/accessible/root';
const NOTHING = '/org/a11y/atspi/null';
const PAGE = { above: 'browser', name: '', role: ROLE.documentWeb, bounds: [0, 0, 900, 600] };

interface Part {
  above: string;
  name: string;
  role: number;
  bounds: number[];
  id?: string;
  isLong?: boolean;
  /** What is tied to it. */
  label?: string;
  /** Browsers keep a page for the way back, which still says where it was. */
  isLeft?: boolean;
}

/** A page with a button that shows the password. */
const browser = vi.hoisted(() => ({
  /** Each test runs one of its own. */
  name: 0,
  parts: {} as Record<string, Part>,
  isBusy: false,
}));

const ref = (path: string): Ref => [`:1.${browser.name}`, path];

vi.mock('./bus', () => {
  const ask = async ([program, path]: Ref, method: string) => {
    if (browser.isBusy) await new Promise(() => {});
    const question = method.split('.')[1]!;
    const children = Object.keys(browser.parts).filter(
      (one) => browser.parts[one]!.above === path && !browser.parts[one]!.isLeft,
    );
    const part = browser.parts[path];
    const isRunning = program === 'registry' || program === `:1.${browser.name}`;
    if (!isRunning || (!part && path !== ROOT)) throw new Error(`${path} is gone`);
    const isField = part && [ROLE.passwordText, ROLE.text].some((role) => role === part.role);
    const states = [...(isField ? [STATE.editable] : []), ...(part?.isLong ? [STATE.multiLine] : [])];
    const answers: Record<string, unknown> = {
      GetRole: part?.role,
      GetExtents: part?.bounds,
      GetState: bits([STATE.showing, STATE.focusable, ...states], 2),
      GetAttributes:
        method === 'Document.GetAttributes' ? { URI: `file:///${path}` } : { id: part?.id ?? '' },
      GetInterfaces: [],
      GetRelationSet: part?.label ? [[RELATION.labelledBy, [ref(part.label)]]] : [],
      GetChildren: program === 'registry' ? [ref(ROOT)] : children.map(ref),
      ChildCount: children.length,
      Name: part?.name,
      Description: '',
      Parent: ref(part?.above ?? NOTHING),
      ToolkitName: 'Chromium',
    };
    if (!(question in answers)) throw new Error(`${question} is not known`);
    return answers[question];
  };
  return {
    REGISTRY: 'registry',
    ask,
    read: ask,
    askingOnce: (look: () => unknown) => look(),
    processOf: async () => process.pid,
  };
});

afterEach(() => {
  vi.restoreAllMocks();
});

beforeEach(() => {
  browser.name++;
  browser.isBusy = false;
  browser.parts = {
    browser: { ...PAGE, above: ROOT, role: ROLE.window, name: 'browser' },
    page: { ...PAGE },
    Key: { above: 'page', name: 'Key', role: ROLE.passwordText, bounds: [100, 100, 200, 20] },
    Show: { above: 'page', name: 'Show', role: ROLE.pushButton, bounds: [310, 100, 20, 20] },
  };
});

const bounds = { x: 0, y: 0, width: 900, height: 600 };
const window = { handle: 1, pid: process.pid, processName: '', title: 'browser', bounds };
const placement = { x: 0, y: 0, scale: 1 };

it.each([
  ['a password that a click has let show', 'page', 'Key', 100, true],
  ['a password whose name changes with that', 'page', 'Hide key', 100, true],
  ['a field that says it is for one, though it never hid it', 'page', 'New password *', 130, true],
  ['a field that its page calls so', 'page', 'Secret', 130, true, 'login-password2'],
  ['no editor with a file of that name', 'page', 'passwd', 130, false, '', true],
  ['no other field beside one', 'page', 'User', 130, false],
  ['no next question in the place of one', 'page', 'Town', 100, false],
  ['no field of the next page', 'next', 'Key figure', 100, false],
])('keeps secret %s', async (_, page, name, y, isPassword, id = '', isLong = false) => {
  await lookForPasswords(window);
  delete browser.parts.Key;
  browser.parts[page] = PAGE;
  browser.parts.shown = { above: page, name, role: ROLE.text, bounds: [100, y, 200, 20], id, isLong };
  expect(await describeElement(ref('shown'), placement)).toMatchObject({ controlType: 'Edit', isPassword });
});

it.each([
  ['that is tied to it', true],
  ['beside it', false],
])('knows the next question in the place of a password by the label %s', async (_, isTied) => {
  const field = { above: 'page', name: '', bounds: [100, 100, 200, 20] };
  const label = { above: 'page', role: ROLE.label, bounds: [20, 100, 60, 20] };
  browser.parts.Key = { ...field, role: ROLE.passwordText, label: isTied ? 'before' : undefined };
  browser.parts.before = { ...label, name: 'Key' };
  await lookForPasswords(window);
  delete browser.parts.Key;
  delete browser.parts.before;
  browser.parts.after = { ...label, name: 'Town' };
  browser.parts.next = { ...field, role: ROLE.text, label: isTied ? 'after' : undefined };
  expect(await shownPasswordsIn(window)).toEqual([]);
  expect(await describeElement(ref('next'), placement)).toMatchObject({ label: 'Town', isPassword: false });
});

it.each([
  ['a moment ago', 1000, true],
  ['long ago', 60_000, false],
])('tells a field from one for passwords that went %s', async (_, ms, isPassword) => {
  await lookForPasswords(window);
  delete browser.parts.Key;
  await shownPasswordsIn(window);
  browser.parts.later = { above: 'page', name: 'Key figure', role: ROLE.text, bounds: [100, 100, 200, 20] };
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + ms);
  expect(await describeElement(ref('later'), placement)).toMatchObject({ isPassword });
});

it.each([
  ['one in the window', () => {}, 1],
  ['none while it is hidden', () => Object.assign(browser.parts.Key!, { role: ROLE.passwordText }), 0],
  ['none of a page that the person has left', () => Object.assign(browser.parts.page!, { isLeft: true }), 0],
  [
    'one that another field shows in its place',
    () => {
      browser.parts.shown = { ...browser.parts.Key!, name: 'Hide key' };
      delete browser.parts.Key;
    },
    1,
  ],
  [
    'none of a window beneath',
    () => {
      browser.parts.other = { ...PAGE, above: ROOT, role: ROLE.window, name: 'other' };
      browser.parts.page!.above = 'other';
    },
    0,
  ],
])('finds passwords that can be read: %s', async (_, change, count) => {
  await lookForPasswords(window);
  browser.parts.Key!.role = ROLE.text;
  change();
  expect(await shownPasswordsIn(window)).toHaveLength(count);
});

it.each([
  ['does not answer', true, {}, [100]],
  ['has moved and does not answer', true, { bounds: { ...bounds, x: 50 } }, [150]],
  ['shows another page and does not answer', true, { title: 'Welcome' }, []],
  ['is another one and does not answer', true, { handle: 0 }, []],
  ['tells that the password is hidden', false, {}, []],
])('covers the last known place of a password when the window %s', async (_, isBusy, change, expected) => {
  const own = { ...window, handle: browser.name };
  await lookForPasswords(own);
  browser.isBusy = isBusy;
  const places = await passwordPlacesIn({ ...own, ...change }, 50);
  expect(places.map(({ x }) => x)).toEqual(expected);
});
