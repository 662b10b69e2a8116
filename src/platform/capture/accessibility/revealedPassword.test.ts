import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { eventually } from '../../../../test/support/eventually';
import type { Ref } from './bus';
import { describeElement, lookForPasswords } from './element';
import { missedPasswords } from './revealedPassword';
import { bits, ROLE, STATE } from './roles';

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
}

/** A page with a button that shows the password. */
const browser = vi.hoisted(() => ({
  /** Each test runs one of its own. */
  name: 0,
  parts: {} as Record<string, Part>,
  /** It has not yet answered what is at a point or what belongs to a field. */
  isBusy: true,
  asked: new Set<string>(),
}));

const ref = (path: string): Ref => [`:1.${browser.name}`, path];

vi.mock('../programs/bus', () => {
  const ask = async ([program, path]: Ref, method: string) => {
    const question = method.split('.')[1]!;
    browser.asked.add(`${question} ${path}`);
    if (browser.isBusy && ['GetAccessibleAtPoint', 'GetRelationSet'].includes(question))
      await new Promise(() => {});
    const children = Object.keys(browser.parts).filter((one) => browser.parts[one]!.above === path);
    const part = browser.parts[path];
    if (!part && path !== ROOT) throw new Error(`${path} is gone`);
    const isField = part && [ROLE.passwordText, ROLE.text].some((role) => role === part.role);
    const states = [...(isField ? [STATE.editable] : []), ...(part?.isLong ? [STATE.multiLine] : [])];
    const answers: Record<string, unknown> = {
      GetRole: part?.role,
      GetExtents: part?.bounds,
      GetState: bits([STATE.showing, STATE.focusable, ...states], 2),
      GetAttributes:
        method === 'Document.GetAttributes' ? { URI: `file:///${path}` } : { id: part?.id ?? '' },
      GetInterfaces: [],
      GetRelationSet: [],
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
  browser.isBusy = true;
  browser.asked.clear();
  browser.parts = {
    browser: { ...PAGE, above: ROOT, role: ROLE.window },
    page: PAGE,
    Key: { above: 'page', name: 'Key', role: ROLE.passwordText, bounds: [100, 100, 200, 20] },
    Show: { above: 'page', name: 'Show', role: ROLE.pushButton, bounds: [310, 100, 20, 20] },
  };
});

it.each([
  ['a password that a click has let show', 'page', 'Key', 100, true],
  ['a password whose name changes with that', 'page', 'Hide key', 100, true],
  ['a field that says it is for one, though it never hid it', 'page', 'New password *', 130, true],
  ['a field that its page calls so', 'page', 'Secret', 130, true, 'login-password2'],
  ['no editor with a file of that name', 'page', 'passwd', 130, false, '', true],
  ['no other field beside one', 'page', 'User', 130, false],
  ['no next question in the place of one', 'page', 'Town', 100, false],
  ['no field of the next page', 'next', 'Key figure', 100, false],
])('keeps %s secret on a busy machine', async (_, page, name, y, isPassword, id = '', isLong = false) => {
  const bounds = { x: 0, y: 0, width: 900, height: 600 };
  const window = { handle: 1, pid: process.pid, processName: '', title: 'page', bounds };
  void lookForPasswords(window);
  await eventually(() => expect(browser.asked).toContain('GetExtents Key'));
  delete browser.parts.Key;
  browser.parts[page] = PAGE;
  browser.parts.shown = { above: page, name, role: ROLE.text, bounds: [100, y, 200, 20], id, isLong };
  browser.isBusy = false;
  const field = await describeElement(ref('shown'), { x: 0, y: 0, scale: 1 });
  expect(field).toMatchObject({ controlType: 'Edit', isPassword });
});

it.each([
  ['a moment ago', 1000, true],
  ['long ago', 60_000, false],
])('tells a field from one for passwords that went %s', async (_, ms, isPassword) => {
  const placement = { x: 0, y: 0, scale: 1 };
  browser.isBusy = false;
  await describeElement(ref('Key'), placement);
  delete browser.parts.Key;
  await missedPasswords(process.pid);
  browser.parts.later = { above: 'page', name: 'Key figure', role: ROLE.text, bounds: [100, 100, 200, 20] };
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + ms);
  expect(await describeElement(ref('later'), placement)).toMatchObject({ isPassword });
});
