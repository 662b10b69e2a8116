import { expect, it, vi } from 'vitest';
import type { NativeElement } from '../types';
import type { Ref } from './bus';
import { DateEntry } from './dateEntry';

const ref = (path: string): Ref => [':1.7', path];

/** A number is told with its text, and a sign between two as a text of its own. */
vi.mock('./bus', () => ({
  REGISTRY: 'registry',
  ask: async ([, path]: Ref) => (/^\d/.test(path) ? { valuetext: path } : {}),
  read: async ([, path]: Ref) => path,
  processOf: async () => 1,
}));

it.each([
  ['03 / 15 / 2025', '03/15/2025'],
  ['09 : 00', '09:00'],
  ['03 / 0 / 0', null],
  ['03 15 2025 Calendar', null],
])('typed into the date field of a page: %s', async (parts, text) => {
  const element = { name: 'Due', bounds: { x: 0, y: 0, width: 90, height: 20 } } as NativeElement;
  const entry = new DateEntry({ part: ref('03'), element, parts: parts.split(' ').map(ref) });
  entry.key();
  expect(await entry.result()).toEqual({ element, text });
});
