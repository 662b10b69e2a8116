import { expect, it, vi } from 'vitest';
import type { Ref } from './bus';
import { RELATION, ROLE, STATE } from './roles';
import { boxesBegunBy, labelOfRow, wrappersOf } from './wrappers';

const ref = (path: string): Ref => [':1.7', path];

/** "Pattern: [Hex] [00]" in a form, whose caption is tied to the row. */
const parts: Record<string, { above: string; bounds: number[]; label?: string }> = {
  form: { above: '/org/a11y/atspi/null', bounds: [0, 0, 400, 300], label: 'Insert' },
  Insert: { above: 'form', bounds: [0, 280, 80, 20] },
  Pattern: { above: 'form', bounds: [0, 0, 80, 20] },
  row: { above: 'form', bounds: [90, 0, 300, 20], label: 'Pattern' },
  kind: { above: 'row', bounds: [90, 0, 80, 20] },
  bytes: { above: 'row', bounds: [180, 0, 210, 20] },
  clear: { above: 'bytes', bounds: [372, 1, 18, 18] },
  notes: { above: 'form', bounds: [0, 40, 400, 40] },
  delay: { above: 'form', bounds: [90, 100, 200, 70] },
  seconds: { above: 'delay', bounds: [90, 121, 100, 27] },
  blank: { above: 'delay', bounds: [195, 100, 95, 70] },
  phones: { above: 'form', bounds: [0, 200, 300, 30] },
  line: { above: 'phones', bounds: [0, 200, 300, 26] },
  phone: { above: 'line', bounds: [0, 200, 130, 26] },
  place: { above: 'line', bounds: [130, 200, 170, 26] },
};

vi.mock('../programs/bus', () => {
  const ask = async ([, path]: Ref, method: string) => {
    const { above, bounds, label } = parts[path]!;
    const role = above === 'row' ? ROLE.text : above === 'bytes' ? ROLE.pushButton : ROLE.label;
    const children = Object.keys(parts).filter((one) => parts[one]!.above === path);
    const answers = {
      GetRole: role === ROLE.label && children.length > 0 ? ROLE.filler : role,
      GetExtents: bounds,
      GetState: [1 << STATE.showing, 0],
      GetAttributes: {},
      GetRelationSet: label ? [[RELATION.labelledBy, [ref(label)]]] : [],
      GetChildren: children.map(ref),
      ChildCount: children.length,
      Name: path,
      Parent: ref(above),
      ToolkitName: 'Qt',
    };
    return answers[method.split('.')[1] as keyof typeof answers];
  };
  return { REGISTRY: 'registry', ask, read: ask, processOf: async () => process.pid };
});

it.each([
  ['kind', 'Pattern'],
  ['bytes', 'Pattern'],
  ['notes', ''],
])('the field “%s” has the caption of its row: “%s”', async (field, caption) => {
  expect(await labelOfRow(ref(field))).toBe(caption);
});

it('the button that clears a field does not stand for it', async () => {
  expect(await wrappersOf(ref('clear'))).toEqual([]);
});

it('a box begins with a field that stands at half its height', async () => {
  expect(await boxesBegunBy(ref('seconds'))).toEqual([ref('delay')]);
});

it('a list of lines begins with the field of its only line', async () => {
  expect(await boxesBegunBy(ref('phone'))).toEqual([ref('line'), ref('phones')]);
});
