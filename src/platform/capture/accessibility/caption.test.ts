import { expect, it, vi } from 'vitest';
import type { Ref } from './bus';
import { captionBeside } from './caption';
import { textBeneath } from './nearbyText';
import { bits, ROLE, rolesOf, STATE } from './roles';

const ref = (path: string): Ref => [':1.7', path];
const NOTHING = '/org/a11y/atspi/null';
const ROLES: Record<string, number> = {
  '[on]': ROLE.toggle,
  '[--]': rolesOf('Slider')[1]!,
  '[*]': ROLE.pushButton,
  'Go to:': ROLE.pushButton,
  // Holds a hidden part first.
  '[..]': ROLE.panel,
  hidden: ROLE.text,
  window: ROLE.window,
  '(x) Every': ROLE.checkBox,
  '( ) Default': ROLE.checkBox,
  '( ) Pages:': ROLE.checkBox,
  '[5]': ROLE.spinButton,
  '[v]': rolesOf('ComboBox')[0]!,
};

/** The parts of a box, so many side by side, each with its text. */
const box = vi.hoisted(() => ({ parts: [''], inLine: 9, title: '' }));

vi.mock('../programs/bus', () => {
  const ask = async ([, path]: Ref, method: string) => {
    const index = box.parts.indexOf(path);
    const [x, y] = [110 * (index % box.inLine), 30 * Math.floor(index / box.inLine)];
    const isBox = path === 'box';
    if (path === 'hanging') await new Promise(() => {});
    if (path === NOTHING) throw new Error('No such object');
    const states = [STATE.showing, STATE.visible, ...(path.startsWith('(x)') ? [STATE.checked] : [])];
    const children = isBox ? box.parts : path === '[..]' ? ['hidden'] : [];
    const answers = {
      GetRole: isBox ? ROLE.panel : (ROLES[path] ?? (index < 0 ? ROLE.invalid : ROLE.label)),
      GetExtents: isBox ? [0, 0, 600, 600] : [x, y, 100, 25],
      GetState: path === 'hidden' ? [0, 0] : bits(states, 2),
      GetAttributes: {},
      GetInterfaces: [],
      GetRelationSet: [],
      GetChildren: children.map(ref),
      GetChildAtIndex: ref('hidden'),
      ChildCount: children.length,
      Name: isBox ? box.title : path === 'window' ? 'New folder' : path,
      Description: '',
      Parent: ref(isBox ? 'window' : index < 0 ? NOTHING : 'box'),
      ToolkitName: 'gtk',
      GetAttributeRun: { size: path.startsWith('#') ? '20' : '13' },
    };
    return answers[method.split('.')[1] as keyof typeof answers];
  };
  return { REGISTRY: 'registry', ask, read: ask, processOf: async () => process.pid };
});

it.each([
  [['Bluetooth', 'Off', '[on]'], 'Bluetooth'],
  [['Speed', 'Slow', '[--]', 'Fast'], 'Speed'],
  [['Low', '[--]', 'High'], ''],
  [['Zoom:', '[--]', 'Fit'], 'Zoom'],
  [['Size', '[--]', '12 px'], 'Size'],
  [['Direction:', '[..]', '[*]'], ''],
  [['Go to:', '[--]'], 'Go to'],
  [['Font:', '[*]'], 'Font'],
  [['Font: Sans', '[5]'], ''],
  [['(x) Every', '[5]'], '(x) Every'],
  [['( ) Default', '[5]'], ''],
  [['( ) Pages:', '[5]'], '( ) Pages'],
  [['(x) Every', '[v]'], ''],
  [['Name', 'hanging', '[5]'], ''],
])('the caption in the row %j is “%s”', async (parts, caption) => {
  Object.assign(box, { parts, inLine: 9 });
  expect(await captionBeside(ref(parts.filter((part) => part in ROLES).at(-1)!))).toBe(caption);
});

it.each([
  ['', 'Colour'],
  ['Colour', ''],
])(
  'the number below “Colour” in a frame with the title “%s” has the caption “%s”',
  async (title, caption) => {
    Object.assign(box, { parts: ['Colour', '[5]'], inLine: 1, title });
    expect(await captionBeside(ref('[5]'))).toBe(caption);
  },
);

it('a slider has its caption, though a box to tick stands behind it', async () => {
  Object.assign(box, { parts: ['Volume', '[--]', '( ) Default'], inLine: 9 });
  expect(await captionBeside(ref('[--]'))).toBe('Volume');
});

it('a drop-down that is told as a button has the caption above it, though a field stands before it', async () => {
  Object.assign(box, { parts: ['Search:', 'Font:', '[5]', '[on]'], inLine: 2 });
  expect(await captionBeside(ref('[on]'))).toBe('Font');
});

it.each([
  [['Operator', 'Value', '[5]', '[v]', '[on]'], 2, 'Operator'],
  [['Colour', '[5]', '[on]'], 1, ''],
  [['New folder', '[on]'], 1, ''],
  [['# Rename', '[on]'], 1, ''],
  [['All done!', '[on]'], 1, ''],
  [['State:', 'Ready', '12', '[on]'], 2, ''],
])(
  'the last control below the heads %j in %i columns has the caption “%s”',
  async (parts, inLine, caption) => {
    Object.assign(box, { parts, inLine });
    expect(await captionBeside(ref('[on]'))).toBe(caption);
  },
);

it.each(['Like', '12'])(
  'a button has the text “%s” beneath it for a name if that is a word',
  async (text) => {
    Object.assign(box, { parts: ['[*]', text], inLine: 1 });
    expect(await textBeneath(ref('[*]'))).toBe(text === 'Like' ? text : '');
  },
);
