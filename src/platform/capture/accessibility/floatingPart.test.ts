import { expect, it, vi } from 'vitest';
import { controlInBrowser } from './browserControl';
import type { Ref } from './bus';
import { entryBeyond, floatingPartAt } from './floatingPart';
import { CHILD } from './names';
import { menuEntryAt } from './pointing';
import { ROLE, rolesOf, STATE } from './roles';

const ref = (path: string): Ref => [':1.7', path];
const NOTHING = '/org/a11y/atspi/null';
const [MENU_ITEM] = rolesOf('MenuItem');
const [COMBO_BOX] = rolesOf('ComboBox');
const [LINK] = rolesOf('Hyperlink');
const [LIST_ITEM] = rolesOf('ListItem');
const [DIALOG] = rolesOf('Window');
const hit = vi.hoisted(() => ({ path: '' }));
const parts: Record<
  string,
  {
    above: string;
    bounds: number[];
    role?: number;
    action?: string;
    isShown?: boolean | 'partly';
    text?: string;
  }
> = {
  browser: { above: NOTHING, bounds: [0, 0, 900, 900], role: ROLE.window },
  page: { above: 'browser', bounds: [0, 0, 900, 900], role: ROLE.documentWeb },
  toolbar: { above: 'page', bounds: [0, 0, 900, 40] },
  Save: { above: 'page', bounds: [0, 50, 90, 40] },
  closed: { above: 'toolbar', bounds: [0, 0, 200, 300], role: ROLE.menu, isShown: false },
  Weekly: { above: 'closed', bounds: [0, 50, 200, 25] },
  open: { above: 'toolbar', bounds: [0, 0, 300, 300], role: ROLE.menu },
  Export: { above: 'open', bounds: [0, 50, 300, 30], role: MENU_ITEM },
  tools: { above: 'toolbar', bounds: [0, 44, 900, 100] },
  'Tree view': { above: 'tools', bounds: [0, 50, 300, 30], role: LINK },
  scrolled: { above: 'page', bounds: [0, -600, 900, 650] },
  'Read more': { above: 'scrolled', bounds: [0, 50, 300, 30], role: LINK },
  News: { above: 'scrolled', bounds: [0, 50, 300, 30], role: LIST_ITEM },
  card: { above: 'page', bounds: [0, 0, 900, 50] },
  fruit: { above: 'card', bounds: [0, 20, 300, 60] },
  Plum: { above: 'fruit', bounds: [0, 50, 300, 30], role: LIST_ITEM },
  mails: { above: 'page', bounds: [0, 0, 300, 55] },
  Lunch: { above: 'mails', bounds: [0, 40, 300, 40], role: MENU_ITEM },
  Invoice: { above: 'mails', bounds: [0, 80, 300, 40], isShown: false },
  total: { above: 'page', bounds: [0, 750, 900, 50], role: ROLE.tableCell },
  sizes: { above: 'page', bounds: [0, 1300, 900, 50], role: ROLE.tableCell },
  Medium: { above: 'sizes', bounds: [0, 1310, 20, 20], role: ROLE.checkBox },
  last: { above: 'page', bounds: [0, 0, 900, 0], isShown: false },
  list: { above: 'last', bounds: [0, 0, 200, 900], isShown: false },
  Oldest: { above: 'list', bounds: [0, 400, 200, 25], isShown: 'partly' },
  dialog: { above: 'last', bounds: [0, 600, 200, 100] },
  order: { above: 'page', bounds: [0, 700, 900, 40], role: ROLE.tableRow, action: 'click' },
  'No. 7': { above: 'order', bounds: [0, 700, 500, 40], role: ROLE.tableCell },
  Paper: { above: 'order', bounds: [500, 700, 400, 40], role: ROLE.tableCell },
  form: { above: 'page', bounds: [0, 800, 900, 100], role: ROLE.tableCell },
  Send: { above: 'form', bounds: [0, 800, 90, 40], role: ROLE.pushButton },
  when: { above: 'page', bounds: [0, 900, 900, 30], role: ROLE.tableCell, text: CHILD },
  Reminder: { above: 'when', bounds: [0, 904, 900, 22], role: COMBO_BOX },
  kinds: { above: 'Reminder', bounds: [0, 926, 900, 70], role: ROLE.menu, isShown: 'partly' },
  Ideas: { above: 'kinds', bounds: [0, 930, 900, 25], role: MENU_ITEM },
  times: { above: 'Reminder', bounds: [0, 926, 900, 70], role: ROLE.menu },
  Today: { above: 'times', bounds: [0, 960, 900, 25], role: MENU_ITEM },
  'Sort by': { above: 'Reminder', bounds: [0, 1060, 900, 25], role: COMBO_BOX },
  Newest: { above: 'Sort by', bounds: [0, 1090, 900, 25], role: MENU_ITEM },
  roles: { above: 'page', bounds: [0, 0, 200, 60], role: ROLE.list },
  Editor: { above: 'roles', bounds: [0, 30, 200, 30], role: MENU_ITEM },
  cookies: { above: 'page', bounds: [0, 40, 900, 80], role: DIALOG },
  Agree: { above: 'cookies', bounds: [0, 50, 90, 40], role: ROLE.pushButton },
  aside: { above: 'page', bounds: [600, 0, 300, 50] },
  contents: { above: 'aside', bounds: [0, 780, 900, 20] },
  Country: { above: 'contents', bounds: [0, 1600, 700, 22], role: COMBO_BOX },
  countries: { above: 'Country', bounds: [0, 1600, 700, 22], role: ROLE.menu },
  'page below a question': { above: 'browser', bounds: [0, 0, 900, 900], role: ROLE.documentWeb },
  question: { above: 'page below a question', bounds: [500, 60, 300, 90], role: DIALOG, isShown: false },
  Delete: { above: 'question', bounds: [580, 80, 90, 40], role: ROLE.pushButton, isShown: false },
  'page with a short body': { above: 'browser', bounds: [0, 0, 900, 900], role: ROLE.documentWeb },
  body: { above: 'page with a short body', bounds: [0, 0, 900, 70] },
  'choir.zip': { above: 'body', bounds: [0, 100, 900, 60], role: LIST_ITEM },
  'layer of a dialog': { above: 'body', bounds: [0, 0, 900, 900] },
  upload: { above: 'layer of a dialog', bounds: [400, 80, 400, 75] },
  'Start at once': { above: 'upload', bounds: [500, 110, 200, 30], role: ROLE.checkBox },
  customer: { above: 'page', bounds: [0, 1010, 900, 40] },
  actions: { above: 'customer', bounds: [-1, -1, -1, -1], isShown: false },
  'Latest order': { above: 'actions', bounds: [580, 1010, 90, 40], role: LINK, isShown: false },
  // Takes files that are dropped anywhere.
  'all of the page': { above: 'page', bounds: [-1, -1, -1, -1], role: ROLE.pushButton },
  Article: { above: 'all of the page', bounds: [500, 850, 200, 40] },
  'layer of roles': { above: 'page', bounds: [500, 940, 200, 60] },
  'Remember me': { above: 'page', bounds: [500, 1400, 200, 60], text: `Remember me${CHILD}` },
  box: { above: 'Remember me', bounds: [640, 1410, 20, 20] },
  'row as large as a closed list': { above: 'page', bounds: [0, 1500, 700, 22] },
};

vi.mock('../programs/bus', () => {
  const childrenOf = (path: string) => Object.keys(parts).filter((one) => parts[one]!.above === path);
  const ask = async ([, path]: Ref, method: string, types: string, index: number) => {
    const { above, bounds, role = 0, action = '', isShown = true, text = '' } = parts[path] ?? parts.browser!;
    const states =
      (Number(isShown !== false) << STATE.showing) |
      (Number(isShown === true) << STATE.visible) |
      (Number(path === 'Sort by') << STATE.expanded);
    const answers = {
      GetAccessibleAtPoint: ref(path === 'page' && types === 'iiu' ? hit.path : NOTHING),
      GetOffsetAtPoint: text.length - 1,
      GetText: text,
      CharacterCount: text.length,
      GetName: action,
      GetAttributes: {},
      Parent: ref(above),
      GetRole: role,
      GetState: [states, 0],
      GetExtents: bounds,
      GetIndexInParent: childrenOf(above).indexOf(path),
      ChildCount: childrenOf(path).length,
      GetChildren: childrenOf(path).map(ref),
      GetChildAtIndex: ref(childrenOf(path)[index] ?? ''),
      ToolkitName: 'Gecko',
    };
    return answers[method.split('.')[1] as keyof typeof answers];
  };
  return { REGISTRY: 'registry', ask, read: ask, processOf: async () => process.pid };
});

it.each([
  [['Weekly'], 'Save', undefined],
  [['Weekly', 'Export'], 'Save', 'Export'],
  [['Lunch'], 'Save', undefined],
  [['Tree view'], 'Save', 'Tree view'],
  [['Read more'], 'Save', undefined],
  [['News'], 'Save', undefined],
  [['Plum'], 'Save', 'Plum'],
  [['Plum'], 'Agree', undefined],
])('finds among the entries %j over %j the one of an open list', async (entries, hit, found) => {
  const placed = entries.map((entry) => {
    const [x, y, width, height] = parts[entry]!.bounds as [number, number, number, number];
    return { control: ref(entry), bounds: { x, y, width, height } };
  });
  expect((await entryBeyond(placed, ref(hit), { x: 20, y: 60 }))?.[1]).toBe(found);
});

it.each([
  [410, 'Save', undefined],
  [650, 'Save', 'dialog'],
  [650, 'Today', undefined],
  [790, 'Save', undefined],
])('finds at %i over %j what shows in a layer at the end of the page', async (y, hit, found) => {
  expect((await floatingPartAt(ref(hit), { x: 20, y }))?.[1]).toBe(found);
});

it.each([
  ['order', 720, 'Paper'],
  ['total', 780, 'total'],
  ['form', 880, undefined],
  ['sizes', 1320, undefined],
  ['when', 902, undefined],
  [NOTHING, 720, undefined],
  ['layer of roles', 980, 'Editor'],
  ['Remember me', 1440, 'Remember me'],
  ['row as large as a closed list', 1510, 'row as large as a closed list'],
  ['page below a question', 100, 'Delete'],
  ['choir.zip', 120, 'Start at once'],
  ['choir.zip', 150, undefined],
  ['choir.zip', 158, 'choir.zip'],
  ['customer', 1020, 'Latest order'],
  ['Article', 870, 'Article'],
])('takes a click that hits no more than %j at %i for one on %j', async (path, y, found) => {
  hit.path = path;
  const frame = { ref: ref('page'), placement: { x: 0, y: 0, scale: 1 } };
  expect((await controlInBrowser(frame, { x: 600, y }))?.[1]).toBe(found);
});

it.each([
  [940, undefined],
  [970, 'Today'],
  [1100, 'Newest'],
])('finds at %i the entry of an open list, and none of a closed one in the same place', async (y, found) => {
  const frame = { ref: ref('Reminder'), placement: { x: 0, y: 0, scale: 1 } };
  expect((await menuEntryAt(frame, { x: 20, y }))?.[1]).toBe(found);
});
