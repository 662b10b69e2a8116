import { setTimeout } from 'node:timers/promises';
import { beforeEach, expect, it, vi } from 'vitest';
import type { Ref } from './bus';
import { elementAt } from './element';
import { extentsOf, isShown } from './extents';
import { labelOf } from './label';
import { bits, RELATION, ROLE, rolesOf, STATE } from './roles';

const ref = (path: string): Ref => [':1.7', path];
const ROOT = '/org/a11y/atspi/accessible/root';
const [BUTTON, ENTRY, DIALOG, ITEM, IMAGE] = ['Button', 'ListItem', 'Window', 'MenuItem', 'Image'].map(
  (type) => rolesOf(type)[0]!,
) as [number, number, number, number, number];

interface Part {
  above: string;
  role: number;
  bounds?: number[];
  name?: string;
  text?: string;
  hint?: string;
  labelledBy?: string;
  isHidden?: boolean;
  isFocused?: boolean;
  /** Answers too late. */
  isSlow?: boolean;
}

/** As GTK 4.18 tells a window that draws its own border. Its hit test knows nothing, and all counts as showing. */
const parts: Record<string, Part> = {
  window: { above: ROOT, role: ROLE.window, bounds: [-5, -5, 410, 310] },
  host: { above: 'window', role: ROLE.panel, bounds: [-5, -5, 400, 300] },
  content: { above: 'host', role: ROLE.panel, bounds: [-5, -5, 400, 300] },
  save: { above: 'content', role: BUTTON, bounds: [100, 100, 40, 30], name: 'Save' },
  copy: { above: 'content', role: BUTTON, bounds: [140, 100, 40, 30], name: 'Copy' },
  row: { above: 'content', role: ENTRY, bounds: [0, 0, 90, 30], name: 'Opening hours 2' },
  title: { above: 'row', role: ROLE.label, bounds: [0, 0, 60, 30], name: 'Opening hours' },
  number: { above: 'row', role: ROLE.label, bounds: [70, 0, 20, 30], name: '2' },
  folder: { above: 'content', role: ENTRY, bounds: [250, 0, 140, 30] },
  trash: { above: 'folder', role: ROLE.label, bounds: [250, 0, 60, 30], name: 'Trash' },
  counter: { above: 'folder', role: BUTTON, bounds: [350, 0, 30, 30] },
  count: { above: 'counter', role: ROLE.label, bounds: [350, 0, 30, 30] },
  place: { above: 'content', role: ENTRY, bounds: [0, 450, 90, 30], name: 'Open Personal Folder' },
  home: { above: 'place', role: ROLE.label, bounds: [0, 450, 60, 30], name: 'Home' },
  person: { above: 'content', role: ENTRY, bounds: [0, 850, 200, 40] },
  photo: { above: 'person', role: ROLE.label, bounds: [10, 855, 30, 30], name: 'AB' },
  named: { above: 'person', role: ROLE.label, bounds: [60, 855, 90, 30], name: 'Anna Berg' },
  result: { above: 'content', role: ENTRY, bounds: [0, 900, 200, 40] },
  file: { above: 'result', role: ROLE.label, bounds: [0, 900, 90, 18], name: 'manual.pdf', isSlow: true },
  path: { above: 'result', role: ROLE.label, bounds: [0, 920, 90, 18], name: 'Documents/' },
  padded: { above: 'content', role: ROLE.panel, bounds: [0, 300, 100, 130] },
  list: { above: 'padded', role: ROLE.list, bounds: [0, 300, 90, 120] },
  last: { above: 'list', role: ENTRY, bounds: [0, 360, 90, 30] },
  search: { above: 'content', role: ROLE.entry, name: 'Clear Entry', hint: 'Find', labelledBy: 'search' },
  item: { above: 'content', role: ITEM, bounds: [0, 200, 90, 30], labelledBy: 'word' },
  word: { above: 'item', role: ROLE.invalid, bounds: [20, 200, 40, 30], text: 'Night Mode' },
  tab: { above: 'content', role: ROLE.pageTab, bounds: [0, 500, 90, 30], name: 'Tab' },
  page: { above: 'tab', role: ROLE.label, bounds: [0, 500, 60, 30], name: 'USB' },
  setting: {
    above: 'content',
    role: ROLE.invalid,
    bounds: [0, 240, 200, 30],
    labelledBy: 'caption',
    text: '80',
  },
  caption: { above: 'setting', role: ROLE.label, bounds: [0, 240, 40, 30], name: 'Port' },
  port: { above: 'setting', role: ROLE.spinButton, name: 'Port For peers', labelledBy: 'setting' },
  accent: { above: 'content', role: ENTRY, bounds: [0, 560, 200, 30], name: 'Accent' },
  titles: { above: 'accent', role: ROLE.panel, bounds: [0, 560, 90, 30] },
  hue: { above: 'titles', role: ROLE.label, bounds: [0, 560, 90, 16], name: 'Accent' },
  remark: { above: 'titles', role: ROLE.label, bounds: [0, 576, 90, 14], name: 'Of buttons' },
  color: { above: 'accent', role: BUTTON, bounds: [150, 560, 40, 30] },
  sample: { above: 'color', role: IMAGE, bounds: [150, 560, 40, 30], isFocused: true },
  calendar: { above: 'content', role: ROLE.panel, bounds: [0, 210, 400, 90], isFocused: true },
  paper: { above: 'content', role: ROLE.panel, bounds: [0, 600, 300, 200], name: 'Dear Ada' },
  letter: { above: 'paper', role: ROLE.text, bounds: [0, 600, 300, 200], text: 'Dear Ada' },
  /** A row that is found by a hit test alone. */
  unlisted: { above: 'content', role: ROLE.invalid, bounds: [200, 150, 150, 40], labelledBy: 'size' },
  size: {
    above: 'unlisted',
    role: ROLE.label,
    bounds: [200, 150, 50, 40],
    name: 'Font size',
    isHidden: true,
  },
  amount: {
    above: 'unlisted',
    role: ROLE.spinButton,
    bounds: [260, 150, 90, 40],
    labelledBy: 'unlisted',
    isHidden: true,
    isFocused: true,
  },
  digits: { above: 'amount', role: ROLE.invalid, bounds: [260, 150, 50, 40], text: '12', isFocused: true },
  hidden: { above: 'content', role: BUTTON, bounds: [100, 100, 20, 20], name: 'Print', isHidden: true },
  unopened: { above: 'content', role: ROLE.panel, bounds: [0, 0, 424_416_064, 22_062] },
  dialog: { above: 'host', role: DIALOG, bounds: [-5, -5, 400, 300], isHidden: true },
  test: { above: 'dialog', role: BUTTON, bounds: [90, 90, 100, 60], name: 'Test' },
};

for (let day = 1; day <= 42; day++)
  parts[`day ${day}`] = {
    above: 'calendar',
    role: ROLE.label,
    bounds: [day * 8, 210, 8, 90],
    name: `${day}`,
  };

vi.mock('../programs/bus', () => {
  const ask = async ([program, path]: Ref, method: string, _types?: string, x = 0, y = 0) => {
    const part = parts[path];
    if (part?.isSlow && method === 'Accessible.GetRole') await setTimeout(1000);
    const hit = y < 150 || y > 190 ? 'null' : x < 260 ? 'size' : 'digits';
    const children = Object.entries(parts)
      .filter(([, { above, role, isHidden }]) => above === path && role !== ROLE.invalid && !isHidden)
      .map(([name]) => ref(name));
    const answers = {
      GetRole: part?.role ?? 0,
      GetExtents: part?.bounds ?? [0, 40, 90, 30],
      Contains: false,
      GetAccessibleAtPoint: path === 'window' ? ref(hit) : ['', '/org/a11y/atspi/null'],
      GetState: bits(
        [STATE.showing, STATE.visible, ...(part?.isFocused ? [STATE.focusable, STATE.focused] : [])],
        2,
      ),
      GetAttributes: part?.hint ? { 'placeholder-text': part.hint } : {},
      GetInterfaces: path === 'setting' ? ['org.a11y.atspi.EditableText'] : [],
      GetRelationSet: part?.labelledBy ? [[RELATION.labelledBy, [ref(part.labelledBy)]]] : [],
      // It would take long to list so many.
      GetChildren: program === 'registry' ? [ref(ROOT)] : path === 'list' ? undefined : children,
      ChildCount: path === 'list' ? 1000 : children.length,
      Name: part?.name ?? '',
      Description: '',
      Parent: ref(part?.above ?? ROOT),
      ToolkitName: 'GTK',
      Version: '4.18.6',
      CharacterCount: part?.text?.length,
      GetText: part?.text,
    };
    const answer = answers[method.split('.')[1] as keyof typeof answers];
    if (answer === undefined) throw new Error('No such interface');
    return answer;
  };
  return { REGISTRY: 'registry', ask, askAll: ask, read: ask, processOf: async () => process.pid };
});

const bounds = { x: 100, y: 100, width: 410, height: 310 };
/** Its frame has no title. */
const window = { handle: 1, pid: process.pid, processName: '', title: 'Notes', bounds };

beforeEach(() => {
  parts.dialog!.isHidden = true;
});

it.each([
  ['a button beside another one', { x: 246, y: 225 }, false, 'Save'],
  ['an entry after the first of its texts', { x: 130, y: 120 }, false, 'Opening hours'],
  ['an entry where a blank button lies in it', { x: 470, y: 120 }, false, 'Trash'],
  ['a number in a row that is not listed', { x: 400, y: 280 }, false, 'Font size'],
  ['the caption in such a row', { x: 330, y: 280 }, false, 'Font size'],
  ['a day of a calendar', { x: 390, y: 390 }, false, '35'],
  ['a button in a dialog that the window shows', { x: 230, y: 225 }, true, 'Test'],
  ['nothing beneath such a dialog', { x: 130, y: 120 }, true, undefined],
])('names %s', async (_, point, hasDialog, label) => {
  parts.dialog!.isHidden = !hasDialog;
  expect((await elementAt(window, point))?.label).toBe(label);
});

it.each([
  ['an entry after its text instead of its tooltip', 'place', 'ListItem', 'Home'],
  ['somebody after the name beside the initials', 'person', 'ListItem', 'Anna Berg'],
  ['no entry after its second line while the first one is not told', 'result', 'ListItem', ''],
  ['a menu entry after the text in it', 'item', 'MenuItem', 'Night Mode'],
  ['a tab after the text in it', 'tab', 'TabItem', 'USB'],
  ['a sample of a colour after its row', 'color', 'Button', 'Accent'],
  ['a field after the row that it stands in', 'port', 'Spinner', 'Port'],
  ['no document after the tab that shows its first line', 'letter', 'Edit', ''],
  ['a search field after its hint instead of its icon', 'search', 'Edit', 'Find'],
])('names %s', async (_, path, controlType, label) => {
  expect(await labelOf(ref(path), controlType)).toBe(label);
});

it('knows what is on a hidden page', async () => {
  expect([await isShown(ref('save')), await isShown(ref('hidden'))]).toEqual([true, false]);
  expect(await extentsOf(ref('unopened'))).toMatchObject({ width: 0, height: 0 });
});

it('finds an entry of a long list without asking for all of them', async () => {
  expect(await extentsOf(ref('last'))).toMatchObject({ x: 5, y: 365 });
});
