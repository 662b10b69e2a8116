import { UiohookKey, type UiohookKeyboardEvent } from 'uiohook-napi';
import { beforeEach, expect, it, vi } from 'vitest';
import type { AccessibilityEvent, Ref } from '../accessibility/bus';
import { RELATION, ROLE, rolesOf, STATE } from '../accessibility/roles';
import { Typing } from './typing';

/** A program that handles its keys, and answers questions about its fields, only when the test says so. */
const program = vi.hoisted(() => ({
  /** Each test runs one of its own. */
  name: 0,
  file: '',
  toolkit: 'gtk',
  fields: {} as Record<string, { role: number; text: string; y: number; x?: number; width?: number }>,
  focused: '',
  silent: new Set<string>(),
  hasEnded: false,
  /** Whether its window shows its document. */
  hasLoaded: false,
  /** Letters that it shows right after it was asked for a text. */
  hurried: '',
  tell: (_: AccessibilityEvent) => {},
}));

const ENTRY = 79;
const PARAGRAPH = 73;
const COMBO_BOX = 11;
/** A page in the program's window is a program of its own; one of the others has no window in use. */
const PROGRAMS: Record<string, number> = { Mail: 2, Draft: 3 };
const refOf = (path: string): Ref => [`:${PROGRAMS[path] ?? 1}.${program.name}`, path];
const PARENTS: Record<string, string> = { Editor: 'B3', Mail: 'Pane', Bob: 'Names' };
const WINDOW = { x: 0, y: 0, width: 400, height: 400 };

vi.mock('../processes', async (original) => ({
  ...(await original<object>()),
  processName: () => program.file,
}));

vi.mock('../accessibility/mainDocument', () => ({
  mainDocumentOf: async () => (program.hasLoaded ? refOf('Book') : null),
}));

vi.mock('../programs/bus', () => {
  const answers: Record<string, (path: string) => unknown> = {
    'Accessible.GetChildren': (path) =>
      path.endsWith('root')
        ? [refOf('app')]
        : path === 'app'
          ? [refOf('frame')]
          : path === 'Book'
            ? [refOf('Sheet')]
            : Object.keys(program.fields)
                .filter((field) => !program.silent.has(field))
                .map(refOf),
    'Accessible.ChildCount': (path) =>
      path === 'frame' ? Object.keys(program.fields).length : path === 'Sheet' ? 1e9 : 0,
    'Accessible.GetAttributes': () => ({}),
    'Accessible.GetRelationSet': (path) =>
      path === 'Names' ? [[RELATION.controlledBy, [refOf('Name')]]] : [],
    'Accessible.GetRole': (path) => program.fields[path]?.role,
    'Accessible.GetState': (path) => [
      (1 << STATE.showing) |
        (Number(!['Pane', 'View', 'Bold', 'Genre', 'List', 'Bob'].includes(path)) << STATE.editable) |
        (Number(['Letter', 'Mail'].includes(path)) << STATE.multiLine) |
        (1 << STATE.focusable) |
        (Number(path === program.focused) << STATE.focused),
      0,
    ],
    'Accessible.Name': (path) => path,
    'Accessible.Parent': (path) => refOf(PARENTS[path] ?? '/org/a11y/atspi/null'),
    'Application.ToolkitName': () => program.toolkit,
    'Component.GetExtents': (path) => {
      const { x = 0, y = 0, width = 400 } = program.fields[path] ?? {};
      return [x, y, width, program.fields[path] ? 20 : 400];
    },
    'Text.CharacterCount': (path) => program.fields[path]?.text.length,
    'Text.GetText': (path) => {
      const text = program.fields[path]?.text;
      const { hurried } = program;
      program.hurried = '';
      happen.show!(null!, hurried);
      return text;
    },
  };
  const ask = async ([, path]: Ref, method: string) => {
    if (program.silent.has(path)) await new Promise(() => {});
    if (program.hasEnded && path.endsWith('root')) throw new Error('It has left the bus');
    return answers[method]!(path);
  };
  return {
    REGISTRY: 'registry',
    ask,
    read: ask,
    askingOnce: (look: () => unknown) => look(),
    processOf: async (name: string) => (name.startsWith(':3') ? 1 : process.pid),
    listen: async (_: unknown, listener: typeof program.tell) => {
      program.tell = listener;
      return () => {};
    },
  };
});

beforeEach(() => {
  program.name++;
  program.file = 'editor';
  program.toolkit = 'gtk';
  program.fields = {
    Town: { role: ENTRY, text: '', y: 0 },
    Code: { role: ROLE.passwordText, text: '', y: 100 },
    Name: { role: ENTRY, text: 'Ada', y: 200 },
    Letter: { role: PARAGRAPH, text: 'Dear', y: 330 },
    Mail: { role: ENTRY, text: 'Dear', y: 350 },
    Pane: { role: ROLE.rootPane, text: '', y: 360 },
    Bold: { role: ROLE.toggle, text: '', y: 380 },
    Shell: { role: ROLE.terminal, text: 'Password: ', y: 300 },
  };
  program.focused = 'Town';
  program.silent.clear();
  program.hasEnded = false;
  program.hasLoaded = false;
  program.hurried = '';
});

const event = { source: refOf(''), detail: '', value: 0, length: 0, content: undefined };

/** What happens, in the order in which it becomes known. */
const happen: Record<string, (typing: Typing, what: string) => unknown> = {
  /** The program says that this field has the keyboard. */
  focus: (_, field) => {
    program.focused = field;
    program.tell({ ...event, source: refOf(field), name: 'StateChanged', detail: 'focused', value: 1 });
  },
  /** It says so only later. */
  enter: (_, field) => {
    program.focused = field;
  },
  /** It says so of a control, though the keyboard stays where it is. */
  claim: (_, control) =>
    program.tell({ ...event, source: refOf(control), name: 'StateChanged', detail: 'focused', value: 1 }),
  /** The program puts letters into the field that it says has the keyboard. */
  show: (_, letters) => {
    const field = program.fields[program.focused]!;
    for (const content of letters) {
      const change = { name: 'TextChanged', detail: 'insert', value: field.text.length, length: 1 };
      field.text += content;
      const shown = field.role === ROLE.passwordText ? '•' : content;
      program.tell({ ...event, source: refOf(program.focused), ...change, content: shown });
    }
  },
  /** It fills in a field that has not got the keyboard. */
  preset: (_, field) =>
    program.tell({
      ...event,
      source: refOf(field),
      name: 'TextChanged',
      detail: 'insert',
      length: 2,
      content: '10',
    }),
  erase: (_, letters) => {
    const field = program.fields[program.focused]!;
    field.text = field.text.slice(0, -letters.length);
    const change = {
      name: 'TextChanged',
      detail: 'delete',
      value: field.text.length,
      length: letters.length,
    };
    program.tell({ ...event, source: refOf(program.focused), ...change });
  },
  /** GTK tells of them all the same. */
  refuse: (_, letters) => {
    const { text } = program.fields[program.focused]!;
    const change = { name: 'TextChanged', detail: 'insert', value: text.length - 1, length: 1 };
    for (const content of letters)
      program.tell({ ...event, source: refOf(program.focused), ...change, content });
  },
  /** The program puts a text into the field that it does not tell of in time. */
  fill: (_, text) => {
    program.fields[program.focused]!.text = text;
  },
  /** GTK 4 tells of this after every letter. */
  caret: () => program.tell({ ...event, source: refOf(program.focused), name: 'TextCaretMoved', value: 1 }),
  hurry: (_, letters) => {
    program.hurried = letters;
  },
  silence: (_, field) => program.silent.add(field),
  load: () => {
    program.hasLoaded = true;
  },
  end: () => {
    program.hasEnded = true;
  },
  hide: (_, field) => {
    program.fields[field]!.role = ROLE.passwordText;
  },
  /** Its page has built another one in its place. */
  remove: (_, field) => {
    program.fields[field]!.role = ROLE.invalid;
  },
  reveal: (_, field) => {
    program.fields[field]!.role = ENTRY;
  },
  wait: () => new Promise((resolve) => setTimeout(resolve, 20)),
  rest: () => new Promise((resolve) => setTimeout(resolve, 600)),
};

async function play(script: string) {
  let window = { handle: 1, title: '', processName: '', bounds: WINDOW, pid: process.pid };
  const ended: ReturnType<Typing['end']>[] = [];
  const typing: Typing = new Typing(
    async () => window,
    () => ended.push(typing.end(undefined, false)),
  );
  const press = (keycode: number, held: Partial<UiohookKeyboardEvent> = {}) => {
    const endKey = typing.key({ keycode, ...held } as UiohookKeyboardEvent);
    if (endKey) ended.push(typing.end(endKey, false));
  };
  await typing.watch();
  await happen.wait!(typing, '');
  for (const step of script.split(', ')) {
    const [action, what = ''] = step.split(' ') as [string, string?];
    if (action === 'type') for (const letter of what) press(UiohookKey[letter.toUpperCase() as 'A']);
    else if (action === 'press') press(UiohookKey[what as 'Tab']);
    else if (action === 'ctrl') press(UiohookKey[what as 'C'], { ctrlKey: true });
    else if (action === 'copy') press(UiohookKey.C, { ctrlKey: true, shiftKey: true });
    else if (action === 'switch') {
      window = { ...window, pid: window.pid + 1 };
      await typing.changeWindow();
    } else if (action === 'click') {
      const point = { x: 5, y: program.fields[what]!.y + 5 };
      if (typing.inProgress && !typing.isInText(point)) ended.push(typing.end(undefined, false));
      typing.click(point);
    } else await happen[action]!(typing, what);
  }
  const entries = await Promise.all(ended);
  typing.stop();
  return entries;
}

async function entriesOf(script: string) {
  return (await play(script)).map(
    (entry) =>
      entry &&
      `${entry.field?.element.name ?? '?'}: ${entry.secret ? 'secret' : (entry.typedText ?? 'untold')}`,
  );
}

it.each([
  ['in order', 'type rome, show rome, press Tab', ['Town: rome']],
  ['letters shown after the end', 'type rome, press Tab, show rome', ['Town: rome']],
  [
    'a field that tells of the keyboard after its first letters',
    'click Name, type xy, focus Name, wait, show xy, press Tab',
    ['Name: Adaxy'],
  ],
  [
    'a key that is heard after its answer',
    'type rome, show rome, focus Name, press Tab, wait, type xy, show xy, focus Code, press Tab',
    ['Town: rome', 'Name: Adaxy'],
  ],
  [
    'a last letter that shows late',
    'type r, show r, caret, type ome, show om, press Tab, wait, wait, wait, wait, show e',
    ['Town: rome'],
  ],
  [
    'a cell whose editor the first letter opens',
    'click Bold, focus Bold, wait, type o, focus Town, show o, wait, type ne, show ne, press Enter',
    ['Town: one'],
  ],
  [
    'a single digit in such a cell',
    'focus Bold, wait, type a, focus Town, show a, wait, press Enter',
    ['Town: a'],
  ],
  ['a full field', 'type rome, show rom, refuse m, wait, press Tab', ['Town: rom']],
  [
    'a field that opens with the first letter, though its program does not tell of that letter',
    'focus Bold, wait, click Bold, rest, type r, focus Town, fill r, wait, type om, show om, press Tab',
    ['Town: rom'],
  ],
  [
    'a value that was chosen from the list of its field',
    'type r, show r, press ArrowDown, press Enter, fill Rome',
    ['Town: Rome'],
  ],
  ['a field that shows none of its letters', 'type r, show \u0001, press Tab', ['Town: untold']],
  ['a full field that does not tell of them', 'type rome, show rom, press Tab, focus Name', ['Town: rom']],
  [
    'the same again, over what stood there',
    'focus Name, wait, type ada, erase Ada, show Ada, press Tab',
    ['Name: Ada'],
  ],
  [
    'letters that show while its field is first read',
    'click Name, type xyz, hurry xy, focus Name, wait, show z, press Tab',
    ['Name: Adaxyz'],
  ],
  [
    'no password, though some letters were refused and the next field is for one',
    'press Escape, type rome, show rom, press Tab, focus Code, wait',
    ['?: untold'],
  ],
  [
    'no password, though the next field is for one and both tell of the keyboard too late',
    'press Tab, type rome, press Tab, focus Name, focus Code, wait',
    ['?: untold'],
  ],
  [
    'a field that completes it, after a key that moved nothing',
    'press Escape, rest, ctrl L, focus Name, wait, type ro, show rome, press Tab',
    ['Name: Adarome'],
  ],
  [
    'a field that completes it, though it had the keyboard before the key was heard that moved it there',
    'wait, focus Name, ctrl L, wait, type ro, show rome, press Tab',
    ['Name: Adarome'],
  ],
  [
    'a letter that is not told, before a key that may move the keyboard',
    'type r, fill r, type ome, show ome, press ArrowDown, press Tab',
    ['Town: rome'],
  ],
])('knows what was typed: %s', async (_, script, expected) => {
  expect(await entriesOf(script)).toEqual(expected);
});

it.each([
  [
    'whose first letter is told before the keyboard',
    'focus Bold, wait, enter Letter, type s, show s, focus Letter, wait, type ir, show ir, press Tab',
    'Letter: sir',
  ],
  [
    'over a part of its text that ended alike',
    'focus Letter, wait, type beer, erase ear, show beer, press Tab',
    'Letter: beer',
  ],
  [
    'after a word was taken back',
    'focus Letter, wait, type madam, show madam, ctrl Backspace, erase madam, type sir, show sir, press Tab',
    'Letter: sir',
  ],
  [
    'that tells of the keyboard only once',
    'focus Mail, wait, focus Town, wait, focus Pane, wait, enter Mail, type s, show s, wait, type ir, show ir, press Tab',
    'Mail: sir',
  ],
])('knows what was typed into a page %s', async (_, script, expected) => {
  expect((await entriesOf(script)).at(-1)).toBe(expected);
});

it.each([
  ['in a line', 'focus Name', ['Name: Adaabcd']],
  ['in a page', 'focus Letter', ['Letter: ab', 'Letter: cd']],
])('knows what was typed before and after a click %s', async (_, focus, expected) => {
  const field = focus.split(' ')[1];
  const script = `${focus}, wait, type ab, show ab, click ${field}, wait, wait, wait, type cd, show cd, press Tab`;
  expect(await entriesOf(script)).toEqual(expected);
});

it.each([
  ['after a menu', 'press Escape, claim Pane, wait, type sir, show sir, press Tab'],
  ['after a toolbar button', 'click Bold, claim Bold, wait, type sir, show sir, press Tab'],
  ['up to a new paragraph', 'type sir, show sir, press Enter, focus Name'],
])('knows what was typed on in a paragraph of Writer %s', async (_, script) => {
  program.file = 'soffice.bin';
  const entries = await entriesOf(`click Letter, focus Letter, wait, ${script}`);
  expect(entries.filter(Boolean)).toEqual(['Letter: sir']);
});

it.each([
  ['which one is not told', 'focus Sheet, wait, type rent, press Enter', ': untold'],
  [
    'its window has just opened',
    'focus Pane, focus View, wait, load, rest, type r, focus B3, focus Editor, show r, type ent, show ent, press Enter',
    'B3: rent',
  ],
  [
    'in order',
    'focus Sheet, wait, type r, focus B3, focus Editor, show r, type ent, show ent, press Enter',
    'B3: rent',
  ],
  [
    'the first letter is heard after its answer',
    'focus Sheet, wait, focus B3, type re, focus Editor, show re, type nt, show nt, press Enter',
    'B3: rent',
  ],
  [
    'all letters are heard after their answers',
    'focus Sheet, wait, focus B3, focus Editor, show re, wait, type rent, show nt, press Enter',
    'B3: rent',
  ],
  [
    'another key opens it',
    'focus Sheet, wait, press F2, focus B3, focus Editor, fill old, wait, type rent, show rent, press Enter',
    'B3: oldrent',
  ],
])('knows what was typed into a cell of a spreadsheet: %s', async (_, script, expected) => {
  program.file = 'soffice.bin';
  program.fields.Sheet = { role: ROLE.table, text: null!, y: 0 };
  program.fields.Book = { role: ROLE.spreadsheet, text: null!, y: 0 };
  program.fields.View = { role: ROLE.panel, text: null!, y: 0 };
  program.fields.B3 = { role: ROLE.panel, text: null!, y: 0 };
  program.fields.Editor = { role: PARAGRAPH, text: '', y: 0 };
  expect(await entriesOf(script)).toEqual([expected]);
});

it('ends a text when a program comes into use that tells nothing of the keyboard, and takes Enter for its end there', async () => {
  const script = 'type sir, show sir, ctrl T, wait, switch, type ls, press Enter, wait, type cd, press Enter';
  expect(await entriesOf(`focus Letter, wait, ${script}`)).toEqual(['Letter: sir', '?: untold', '?: untold']);
});

it.each([
  ['no end of a text that may have begun elsewhere', 'type se, focus Letter', 'Letter: untold'],
  ['a text in a document that a key has opened', 'type se, show se, ctrl N, focus Letter', 'Letter: cret'],
])('tells %s', async (_, script, expected) => {
  const entries = await entriesOf(`${script}, wait, type cret, show cret, press Tab`);
  expect(entries.at(-1)).toBe(expected);
});

it.each([
  ['at once', 'wait, type f, show f, claim List, wait, type olk, show olk, press Tab'],
  ['before its field is known', 'type f, show f, claim List, wait, type olk, show olk, press Tab'],
  [
    'while the document is searched',
    'wait, type f, show f, claim Letter, claim Genre, wait, type olk, show olk, press Tab',
  ],
])('knows what was typed into a drop-down of Qt whose completions open %s', async (_, script) => {
  program.toolkit = 'Qt';
  program.fields.Genre = { role: COMBO_BOX, text: null!, y: 0 };
  program.fields.List = { role: ROLE.filler, text: null!, y: 0 };
  expect(await entriesOf(`focus Name, wait, click Town, enter Town, claim Genre, ${script}`)).toEqual([
    'Town: folk',
  ]);
});

it('knows what was typed though Qt tells of the keyboard in a window that is not in use', async () => {
  program.toolkit = 'Qt';
  program.fields.Draft = { role: ENTRY, text: '', y: 0 };
  const script = 'claim Draft, rest, focus Town, rest, claim Draft, rest, type rome, enter Town, show rome';
  expect(await entriesOf(`${script}, press Tab`)).toEqual(['Town: rome']);
});

it('knows what was typed into a web field of which only the first entry of its list tells', async () => {
  program.toolkit = 'Chromium';
  program.fields.Bob = { role: rolesOf('ListItem')[0]!, text: '', y: 220 };
  const script =
    'click Name, enter Bob, claim Bob, rest, press Backspace, enter Name, erase a, rest, press Tab';
  expect(await entriesOf(script)).toEqual(['Name: Ad']);
});

it.each([
  ['a code', 'wait, type c, show c', 'abc'],
  ['a part of a code', 'wait', 'ab'],
])('knows %s that was typed into a row of boxes, one letter each', async (_, rest, expected) => {
  program.toolkit = 'Chromium';
  for (const [index, box] of ['First', 'Second', 'Third'].entries())
    program.fields[box] = { role: ENTRY, text: '', y: 270, x: 30 * index, width: 20 };
  const script =
    'click First, focus First, wait, type a, show a, focus Second, wait, type b, show b, focus Third';
  expect(await entriesOf(`${script}, ${rest}, press Tab`)).toEqual([`: ${expected}`]);
});

it('knows what was typed into the first field of a dialog in Thunderbird that goes on filling in others', async () => {
  program.toolkit = 'Gecko';
  const dialog = 'focus Bold, wait, focus Name, preset Town, rest, click Name, type xy, show xy, press Tab';
  expect(await entriesOf(dialog)).toEqual(['Name: Adaxy']);
});

it('tells the key that ended a password, though the next field told of the keyboard first', async () => {
  const entries = await play('press Tab, focus Code, wait, type pin, show pin, focus Name, wait, press Tab');
  expect(entries).toMatchObject([{ secret: true, endKey: 'tab' }]);
});

it.each([
  [
    'a line is wiped',
    'type abcdef, show abcdef, ctrl U, erase abcdef, wait, type ls, show ls, press Enter',
    'ls',
  ],
  [
    'a line is given up',
    'type abcdef, show abcdef, ctrl C, show ^C\n$, wait, type ls, show ls, press Enter',
    'ls',
  ],
  ['something is copied', 'type l, show l, copy, type s, show s, press Enter', 'ls'],
  [
    'a word is wiped',
    'type abcdef, show abcdef, ctrl W, erase abcdef, type ls, show ls, press Enter',
    'untold',
  ],
  ['keys rule a program', 'type jjj, click Town', 'untold'],
  ['a password is typed anew', 'type sec, ctrl U, type secret, press Enter', 'secret'],
  ['a password is pasted', 'ctrl V, press Enter', 'secret'],
])('in a terminal: %s', async (_, script, expected) => {
  expect(await entriesOf(`focus Shell, wait, ${script}`)).toEqual([`Shell: ${expected}`]);
});

it.each([
  ['the next field tells first', 'press Tab, type secret, press Tab, focus Name, wait', '?'],
  ['both fields tell too late', 'press Tab, type secret, press Tab, focus Code, focus Name, wait', 'Code'],
  [
    'an earlier click is answered late',
    'click Name, click Code, focus Name, wait, type secret, press Tab',
    '?',
  ],
  ['a click is not answered', 'click Code, type secret, click Name, wait', '?'],
  [
    'the keys come after the keyboard moved on',
    'focus Code, focus Name, wait, click Code, type secret, press Tab',
    '?',
  ],
  [
    'the field before is still busy',
    'type abcdef, press Tab, type secret, show abcdef, wait, press Tab',
    '?',
  ],
  ['the program moved the keyboard by itself', 'type secret, show se, press Tab, focus Code, show cret', '?'],
  [
    'the field is gone before it is read',
    'remove Bold, press Tab, focus Bold, wait, type secret, press Tab',
    '?',
  ],
  ['its role is not told', 'silence Code, press Tab, focus Code, wait, type secret, press Tab', '?'],
  [
    'its role is not told, nor that it has the keyboard',
    'silence Code, click Code, type secret, press Tab',
    '?',
  ],
  ['the field is gone before its letters show', 'type secret, silence Town, press Tab', '?'],
  ['the field hides its text meanwhile', 'type secret, show secret, hide Town, press Tab', 'Town'],
  [
    'the person lets it show and corrects it',
    'focus Code, wait, type secre, show secre, focus Town, reveal Code, focus Code, wait, type t, show t, press Tab',
    'Code',
  ],
  ['a page draws dots for its letters', 'type secret, show ••••••, press Tab', 'Town'],
  ['a terminal does not show it', 'focus Shell, wait, type secret, press Enter', 'Shell'],
  ['the field is known', 'press Tab, focus Code, wait, type secret, show secret, press Tab', 'Code'],
])('never tells what may be a secret: %s', async (_, script, field) => {
  const entries = await entriesOf(script);
  expect(entries.at(-1)).toBe(field === '?' ? '?: untold' : `${field}: secret`);
});

it('outlives a program that ends while the keyboard is in it', async () => {
  const fail = vi.fn();
  process.on('unhandledRejection', fail);
  await play('end, focus Pane, wait, wait');
  process.off('unhandledRejection', fail);
  expect(fail).not.toHaveBeenCalled();
});
