import { expect, it, vi } from 'vitest';
import { holdsEntries } from './webEntries';

const part = vi.hoisted(() => ({ text: '', second: [0, 0] }));

/** A part of a page in Firefox whose first text stands at 10, 0 and the one behind its child at `second`. */
vi.mock('../programs/bus', () => {
  const ask = async (_: unknown, method: string) =>
    ({
      GetText: part.text,
      CharacterCount: part.text.length,
      GetAttributes: {},
      GetExtents: [10, 0, 300, 60],
      ChildCount: 1,
      ToolkitName: 'Gecko',
    })[method.split('.')[1]!];
  const askAll = async (_: unknown, _method: string, _types: string, start: number) => [
    ...(start === 0 ? [10, 0] : part.second),
    9,
    20,
  ];
  return { REGISTRY: 'registry', ask, askAll, read: ask, processOf: async () => process.pid };
});

it.each([
  ['sections that fold out', [10, 30], true],
  ['a phrase with a link', [90, 0], false],
  ['a phrase that goes on in the next line', [40, 20], false],
])('tells whether bare texts are entries: %s', async (_, second, areEntries) => {
  Object.assign(part, { text: 'Council tax\ufffcSchools', second });
  expect(await holdsEntries([':1.7', 'part'])).toBe(areEntries);
});
