import { expect, it, vi } from 'vitest';
import { controlInBrowser } from './browserControl';
import type { Ref } from './bus';
import { ROLE, rolesOf, STATE } from './roles';

const ref = (path: string): Ref => [':1.7', path];
const entry = vi.hoisted(() => ({ role: 'option', text: '', ground: '', top: 0 }));

/** A page with an entry whose first text ends at 30, and whose last part begins at `top`. */
vi.mock('../programs/bus', () => {
  const ask = async ([, path]: Ref, method: string, _types?: string, offset?: number) => {
    const text = path === 'entry' ? entry.text : 'Text';
    const parts = entry.text.startsWith('\ufffc') ? ['heading'] : [];
    if (entry.text.endsWith('\ufffc')) parts.push('part');
    const children = { page: ['entry'], entry: parts }[path] ?? [];
    const answers = {
      GetAccessibleAtPoint: ref(path === 'page' ? 'entry' : '/org/a11y/atspi/null'),
      GetAttributes: path === 'entry' ? { 'xml-roles': entry.role } : {},
      GetAttributeRun: { 'bg-color': text[offset!] === '\ufffc' ? 'white' : offset ? 'blue' : entry.ground },
      GetText: text,
      CharacterCount: text.length,
      GetName: path === 'entry' ? 'select' : '',
      GetRole: { page: ROLE.documentWeb, entry: rolesOf('ListItem')[0], heading: ROLE.heading }[path] ?? 0,
      GetState: [1 << STATE.showing, 0],
      GetExtents: [0, path === 'part' ? entry.top : 0, 200, path === 'part' ? 20 : 70],
      Parent: ref(path === 'entry' ? 'page' : 'entry'),
      ChildCount: children.length,
      GetChildren: children.map(ref),
      ToolkitName: 'Gecko',
    };
    return answers[method.split('.')[1] as keyof typeof answers];
  };
  const askAll = async (_: Ref, _method: string, _types: string, start: number) => [
    0,
    start ? entry.top : 10,
    9,
    20,
  ];
  return { REGISTRY: 'registry', ask, askAll, read: ask, processOf: async () => process.pid };
});

it.each([
  ['the event below a day', 'Today\ufffc', 'grey', 42, 50, 'part'],
  ['the event below a day in a box', '\ufffc\ufffc', 'grey', 42, 50, 'part'],
  ['bare text below a day in a box', '\ufffcConference', 'grey', 42, 50, 'page'],
  ['bare text below a day', 'TodayConference', 'grey', 42, 50, 'page'],
  ['the day', 'Today\ufffc', 'grey', 42, 20, 'entry'],
  ['the remark below a name', 'Wi-Fi\ufffc', 'white', 42, 50, 'entry'],
  ['the remark below a marked name', 'Grace\ufffc', 'yellow', 30, 40, 'entry'],
])('tells what a click on %s means', async (_, text, ground, top, y, found) => {
  Object.assign(entry, { text, ground, top });
  const frame = { ref: ref('page'), placement: { x: 0, y: 0, scale: 1 } };
  expect((await controlInBrowser(frame, { x: 20, y }))?.[1]).toBe(found);
});

it('takes a row with a heading for its first cell', async () => {
  Object.assign(entry, { role: 'row', text: '\ufffc\ufffc' });
  const frame = { ref: ref('page'), placement: { x: 0, y: 0, scale: 1 } };
  const clicked = [20, 80].map(async (y) => (await controlInBrowser(frame, { x: 20, y }))?.[1]);
  expect(await Promise.all(clicked)).toEqual(['entry', 'part']);
});
