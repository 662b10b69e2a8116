import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Keymap } from '../../x11/keymap';
import { HELD, type InputEvent } from '../hook/input';
import { ROLE, rolesOf, STATE } from '../programs/roles';
import { type Part, play, program, ROOT, ref } from '../programs/testProgram';
import type { DesktopWindow } from '../screen/windows';
import { KEY } from './keysyms';
import { Typing } from './typing';

const ENTRY = 79;
/** Each key is numbered as what it writes. */
const KEYMAP: Keymap = new Map(
  [...Object.values(KEY), ...Array.from({ length: 95 }, (_, at) => 32 + at)].map((sign) => [
    sign,
    { signs: [sign], levels: 1 },
  ]),
);

const desktop = vi.hoisted(() => ({ hasInputMethod: false, processName: '' }));

vi.mock('../../x11/connection', () => ({ connectX11: async () => ({}) }));
vi.mock('../../x11/keymap', () => ({
  watchKeymap: async (_: unknown, onChange: (keymap: Keymap) => void) => {
    onChange(KEYMAP);
    return () => {};
  },
}));
vi.mock('./inputMethod', async (load) => ({
  ...(await load<typeof import('./inputMethod')>()),
  hasInputMethod: async () => desktop.hasInputMethod,
}));
vi.mock('../processes', () => ({ processName: () => desktop.processName }));
vi.mock('../programs/bus', () => import('../programs/testProgram'));
// The fake clock moves only the timers that are global.
vi.mock('node:timers/promises', () => ({
  setTimeout: (ms: number) => new Promise((resolve) => setTimeout(resolve, ms)),
}));

let window: DesktopWindow;

beforeEach(() => {
  vi.useFakeTimers();
  Object.assign(desktop, { hasInputMethod: false, processName: '' });
  const part = (role: number, y: number, text = ''): Part => {
    return { parent: 'frame', role, text, bounds: [0, y, 400, 20] };
  };
  const parts: Record<string, Part> = {
    frame: { parent: ROOT, role: ROLE.window, bounds: [0, 0, 900, 600] },
    Town: part(ENTRY, 0),
    Code: part(ROLE.passwordText, 100),
    Name: part(ENTRY, 200, 'Ada'),
    Count: {
      ...part(ROLE.spinButton, 250, '1'),
      states: [STATE.showing, STATE.focusable, STATE.editable],
    },
    Letter: {
      ...part(ROLE.paragraph, 330, 'Dear'),
      states: [STATE.showing, STATE.focusable, STATE.editable, STATE.multiLine],
    },
    Bold: part(ROLE.toggle, 380),
    Digit: { ...part(ENTRY, 150), bounds: [-1, -1, 0, 0] },
    Other: { ...part(ENTRY, 150), bounds: [20, 150, 20, 20] },
    Shell: part(ROLE.terminal, 300, '$ '),
    Rome: part(rolesOf('ListItem')[0]!, 20),
    Romford: part(rolesOf('ListItem')[0]!, 40),
  };
  for (const [name, one] of Object.entries(parts)) one.name = name;
  window = play({ toolkit: 'gtk', parts, focused: 'Town' });
});

afterEach(() => {
  vi.useRealTimers();
});

const event = { detail: '', value: 0, length: 0, content: undefined };

/** What happens, in the order in which it becomes known. */
const happen: Record<string, (what: string, length?: number) => unknown> = {
  /** The program says that this field has the keyboard. */
  focus: (field) => {
    program.focused = field;
    program.tell({ ...event, source: ref(field), name: 'StateChanged', detail: 'focused', value: 1 });
  },
  /** A sheet says that this cell of it is selected. */
  select: (cell) => {
    const source = ref(program.parts[cell]!.parent);
    program.tell({ ...event, source, name: 'ActiveDescendantChanged', content: ref(cell) });
  },
  /** It says so only later. */
  enter: (field) => {
    program.focused = field;
  },
  /** The program puts letters into the field that it says has the keyboard. */
  show: (letters) => {
    const field = program.parts[program.focused]!;
    for (const content of letters.replaceAll('_', ' ').replaceAll('|', '\n')) {
      const change = { name: 'TextChanged', detail: 'insert', value: field.text!.length, length: 1 };
      field.text += content;
      const shown = field.role === ROLE.passwordText ? '•' : content;
      program.tell({ ...event, source: ref(program.focused), ...change, content: shown });
    }
  },
  erase: (letters, length = letters.length) => {
    const field = program.parts[program.focused]!;
    field.text = field.text!.slice(0, -letters.length);
    const change = { name: 'TextChanged', detail: 'delete', value: field.text!.length, length };
    program.tell({ ...event, source: ref(program.focused), ...change, content: letters });
  },
  /** The caret moves in the text that has the keyboard. */
  caret: () => program.tell({ ...event, source: ref(program.focused), name: 'TextCaretMoved' }),
  /** GTK 4 does not tell how much it takes away then. */
  empty: (letters) => happen.erase!(letters, -1),
  /** GTK tells of them all the same. */
  refuse: (letters) => {
    const { text = '' } = program.parts[program.focused]!;
    const change = { name: 'TextChanged', detail: 'insert', value: text.length - 1, length: 1 };
    for (const content of letters)
      program.tell({ ...event, source: ref(program.focused), ...change, content });
  },
  /** The program puts a text into the field that it does not tell of. */
  fill: (text) => {
    program.parts[program.focused]!.text = text;
  },
  silence: (field) => {
    program.beforeAnswer = (path) => (path === field ? new Promise(() => {}) : Promise.resolve());
  },
  /** It is busy: it answers for this field only after two seconds. */
  delay: (field) => {
    const free = new Promise((resolve) => setTimeout(resolve, 2000));
    program.beforeAnswer = async (path) => path === field && free;
  },
  /** The program writes more whenever somebody has read what it shows. */
  flood: (letters) => {
    program.beforeAnswer = (_, question) => {
      if (question === 'Text.GetText') setImmediate(() => happen.show!('x'));
      return new Promise((resolve) => setTimeout(resolve, 5));
    };
    happen.show!(letters);
  },
  lay: (field) => {
    program.parts[field]!.bounds = [0, 150, 20, 20];
  },
  hide: (field) => {
    program.parts[field]!.role = ROLE.passwordText;
  },
  /** It tells of the field, but does not know it when it is asked. */
  lose: (field) => {
    program.parts[field]!.role = ROLE.invalid;
  },
  reveal: (field) => {
    program.parts[field]!.role = ENTRY;
  },
  wait: () => vi.advanceTimersByTimeAsync(20),
  rest: () => vi.advanceTimersByTimeAsync(600),
};

async function entriesOf(script: string) {
  const ended: ReturnType<Typing['end']>[] = [];
  const typing: Typing = new Typing(
    async () => window,
    (endKey) => ended.push(typing.end(endKey, false)),
  );
  const press = (code: number, state = 0) => {
    const endKey = typing.key({ kind: 'key', code, state, x: 0, y: 0 } satisfies InputEvent);
    if (endKey) ended.push(typing.end(endKey, false));
  };
  await typing.watch();
  await happen.rest!('');
  for (const step of script.split(', ')) {
    const [action, what = ''] = step.split(' ') as [string, string?];
    if (action === 'type') for (const letter of what.replaceAll('_', ' ')) press(letter.charCodeAt(0));
    else if (action === 'press') press(KEY[what as 'tab']);
    else if (action === 'ctrl') press(what.charCodeAt(0), HELD.ctrl);
    else if (action === 'click') {
      const [x, y] = program.parts[what]!.bounds as [number, number];
      const point = { x: x + 5, y: y + 5 };
      if (typing.inProgress && !typing.isInText(point)) ended.push(typing.end(undefined, false));
      typing.click();
    } else await happen[action]!(what);
  }
  await vi.advanceTimersByTimeAsync(5000);
  const entries = await Promise.all(ended);
  typing.stop();
  return entries.filter((entry) => entry !== null);
}

const told = async (script: string) =>
  (await entriesOf(script)).map(
    ({ field, secret, typedText }) =>
      `${field?.element.name ?? '?'}: ${secret ? 'secret' : (typedText ?? 'untold')}`,
  );

it.each([
  ['in order', 'type rome, show rome, press tab', ['Town: rome']],
  ['letters shown after the end', 'type rome, press tab, wait, show rome', ['Town: rome']],
  [
    'two fields of a program that was busy meanwhile',
    'type rome, press tab, type xy, press tab, wait, show rome, focus Name, show xy',
    ['Town: rome', 'Name: Adaxy'],
  ],
  [
    'a field that tells of the keyboard after its first letters',
    'click Name, type xy, focus Name, wait, show xy, press tab',
    ['Name: Adaxy'],
  ],
  [
    'a paste into a field that does not tell of the keyboard',
    'focus Bold, rest, click Town, enter Town, ctrl v, show Rome, wait, press tab',
    ['Town: Rome'],
  ],
  [
    'a code whose first box had no place yet',
    'focus Digit, rest, lay Digit, type 4, show 4, focus Other, wait, type 2, show 2, press tab',
    [': 42'],
  ],
  ['a paste over a selected text', 'focus Name, rest, ctrl v, erase Ada, show Eve, press tab', ['Name: Eve']],
  [
    'a paste that was undone',
    'focus Name, rest, ctrl v, erase Ada, show Eve, rest, ctrl z, erase Eve, show Ada, press tab',
    [],
  ],
  ['a paste that was sent off', 'ctrl v, show Rome, press enter, empty Rome, wait', ['Town: Rome']],
  [
    'what a program turns into capitals',
    'type rome, show rome, erase rome, show ROME, press tab',
    ['Town: ROME'],
  ],
  [
    'a field in a new window of GTK 4, which does not answer for it at first',
    'lose Name, focus Name, wait, reveal Name, type xy, show xy, press tab',
    ['Name: Adaxy'],
  ],
  [
    'a field of a program that was long busy before it answered for it',
    'delay Name, focus Name, rest, rest, rest, rest, type xy, show xy, press tab',
    ['Name: Adaxy'],
  ],
  [
    'a key that is heard after its answer',
    'type rome, show rome, focus Name, wait, press tab, wait, type xy, show xy, press tab',
    ['Town: rome', 'Name: Adaxy'],
  ],
  [
    'a cell of LibreOffice, whose editor the first letter opens',
    'focus Bold, rest, type o, focus Town, show o, wait, type ne, show ne, press enter',
    ['Town: one'],
  ],
  [
    'a number that its own button counts on before it shows',
    'focus Count, rest, type 5, click Count, erase 1, show 5, erase 5, show 6',
    ['Count: 5'],
  ],
  ['a full field', 'type rome, show rom, refuse e, wait, press tab', ['Town: rom']],
  ['a value chosen from a list', 'type r, show r, press down, press enter, fill Rome', ['Town: Rome']],
  [
    'a text with a list of suggestions that gets the keyboard',
    'type r, show r, focus Rome, wait, enter Town, type ome, show ome, rest, press tab',
    ['Town: rome'],
  ],
  [
    'a long text with many suggestions',
    `focus Letter, rest, type r, show r, ${'focus Rome, focus Romford, '.repeat(12)}wait, enter Letter, type ome, show ome, rest, click Name`,
    ['Letter: rome'],
  ],
  ['the same again', 'focus Name, rest, type Ada, erase Ada, show Ada, press tab', ['Name: Ada']],
  ['nothing new', 'type r, show r, press backspace, erase r, press tab', []],
  ['keys that rule a program', 'focus Bold, rest, type jjj, press enter', []],
  [
    'a page, up to a click elsewhere in it',
    'focus Letter, rest, type _sir, show _sir, rest, click Letter, type !, show !, press tab',
    ['Letter:  sir', 'Letter: !'],
  ],
  [
    'a message that was sent off',
    'focus Letter, rest, press backspace, erase Dear, rest, press enter, rest, type hi, show hi, press enter, rest, erase hi, rest',
    ['Letter: hi'],
  ],
  [
    'what a program reads without a prompt',
    'focus Shell, rest, type cat, show cat, rest, press enter, fill $cat\n, rest, type hi, show hi, rest, press enter',
    ['Shell: cat', 'Shell: hi'],
  ],
  [
    'a command that writes on and on',
    'focus Shell, rest, type make, show make, rest, press enter, flood |',
    ['Shell: make'],
  ],
])('knows what was typed: %s', async (_, script, expected) => {
  expect(await told(script)).toEqual(expected);
});

it('ends an entry with a press on the arrow that a page draws beside it, not with one in its text', async () => {
  const part = (parent: string, role: number, x: number, width: number): Part => {
    return { parent, role, bounds: [x, 0, width, 36] };
  };
  const parts = {
    frame: part(ROOT, ROLE.window, 0, 900),
    box: part('frame', ROLE.panel, 0, 210),
    Town: { ...part('box', ENTRY, 0, 174), name: 'Town', text: '' },
    arrow: part('box', ROLE.panel, 174, 36),
  };
  window = play({ toolkit: 'Chromium', parts, focused: 'Town' });
  const script = 'type r, show r, rest, click Town, type o, show o, rest, click arrow, rest, type m, show m';
  expect(await told(`${script}, press tab`)).toEqual(['Town: ro', 'Town: rom']);
});

it('takes a date for one entry, whose parts get the keyboard in turn, and a list after it for none', async () => {
  const part = (parent: string, role: number, y = 0): Part => {
    return { parent, role, bounds: [0, y, 90, 20] };
  };
  const parts = {
    frame: part(ROOT, ROLE.window),
    Date: { ...part('frame', ROLE.dateEditor), name: 'Date', text: '0/0' },
    month: part('Date', ROLE.spinButton),
    day: part('Date', ROLE.spinButton),
    picker: part('frame', rolesOf('Button')[0]!),
    list: part('frame', rolesOf('ComboBox')[0]!, 50),
    France: part('list', rolesOf('ListItem')[0]!, 70),
  };
  window = play({ toolkit: 'Chromium', parts, focused: 'month' });
  // Chromium does not tell that the text changes.
  const typing = 'type 1, enter Date, fill 1/0, press tab, focus day, rest, type 2, enter Date, fill 1/2';
  const choosing = 'click list, focus France, rest, type fr, press enter, rest';
  const entries = await entriesOf(`${typing}, press tab, focus picker, rest, focus month, rest, ${choosing}`);
  expect(entries).toMatchObject([{ typedText: '1/2', endKey: 'tab', field: { element: { name: 'Date' } } }]);
});

it('keeps what is typed into a cell one entry while the line above the sheet repeats it', async () => {
  const part = (parent: string, role: number, name = ''): Part => {
    return { parent, role, name, bounds: [0, 0, 90, 20] };
  };
  const text = (parent: string): Part => {
    const states = [STATE.showing, STATE.focusable, STATE.editable, STATE.multiLine];
    return { ...part(parent, ROLE.paragraph), text: '', states };
  };
  const parts = {
    frame: part(ROOT, ROLE.window),
    pane: part('frame', ROLE.rootPane),
    toolbar: { ...part('pane', ROLE.filler), attributes: { toolkit: 'gtk' } },
    bar: part('toolbar', ROLE.panel, 'Input line'),
    line: text('bar'),
    document: part('pane', ROLE.spreadsheet),
    sheet: { ...part('document', ROLE.table), count: 2 ** 31 },
    B4: { ...part('sheet', ROLE.tableCell, 'B4'), text: '' },
    C6: { ...part('sheet', ROLE.tableCell, 'C6'), text: '' },
    box: part('document', ROLE.panel, 'Cell C6'),
    editor: text('box'),
  };
  desktop.processName = 'soffice.bin';
  window = play({ toolkit: 'gtk', parts, focused: 'sheet' });
  const clicks = 'select B4, focus line, rest, select C6, rest';
  const typing = 'type r, enter line, show r, focus editor, wait, type ome, show ome, press enter';
  expect(await told(`${clicks}, ${typing}, enter C6, fill rome, select C6`)).toEqual(['C6: rome']);
});

it.each([
  ['its field is known', 'press tab, focus Code, wait, type hunter, show hunter, press tab'],
  ['its field tells too late', 'press tab, type hunter, press tab, focus Code, show hunter, focus Name'],
  ['the field hides its text meanwhile', 'type hunter, show hunter, hide Town, press tab'],
  [
    'the person lets it show and corrects it',
    'focus Code, rest, type hunte, show hunte, focus Town, reveal Code, focus Code, wait, type r, show r, press tab',
  ],
  ['a page draws dots for its letters', 'type hunter, show ••••••, press tab'],
  [
    'a terminal does not show it',
    'focus Shell, rest, show Password:_, rest, type hunter, press enter, show |$_',
  ],
  ['a terminal masks it', 'focus Shell, rest, show Key:_, rest, type hunter, show ******, rest, press enter'],
])('knows a password: %s', async (_, script) => {
  const entries = await entriesOf(script);
  expect(entries.at(-1)).toMatchObject({ secret: true });
  expect(JSON.stringify(entries)).not.toMatch(/hunte/);
});

it.each([
  ['its role is not told', 'silence Code, press tab, focus Code, wait, type hunter, press tab'],
  ['the program puts its beginning elsewhere', 'type hunter, show hu, focus Code, show nter, rest'],
  ['its field tells nothing at all', 'silence Code, click Code, type hunter, press tab'],
])('tells nothing of what may be a password: %s', async (_, script) => {
  expect(JSON.stringify(await entriesOf(script))).not.toMatch(/hu/);
});

it.each([
  ['shows at once', 'type yamada, show やまだ, press enter, rest, press enter, rest', 'Town: やまだ'],
  ['was chosen', 'type yamada_, show 山田, press enter, caret, rest, press enter, rest', 'Town: 山田'],
  ['shows only then', 'type yamada_, press enter, show 山田, caret, rest, press tab', 'Town: 山田'],
  ['is replaced', 'type ke, show 可, type hu_, erase 可, show 客户, press enter, rest', 'Town: 客户'],
  ['did not happen', 'type rome, show rome, press enter', 'Town: rome'],
  ['is a command', 'focus Shell, rest, type ri_, press enter, show 日, rest, press enter, rest', 'Shell: 日'],
])('takes no Enter for its own that confirms a conversion: one that %s', async (_, script, expected) => {
  desktop.hasInputMethod = true;
  expect(await told(script)).toEqual([expected]);
});
