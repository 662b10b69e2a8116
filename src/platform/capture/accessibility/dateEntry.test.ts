import { expect, it, vi } from 'vitest';
import type { NativeElement } from '../types';
import type { Ref } from './bus';
import { DateEntry } from './dateEntry';

const ref = (path: string): Ref => [':1.7', path];

/** A number is told with its value, and what stands before or after noon as a text. */
vi.mock('../programs/bus', () => ({
  REGISTRY: 'registry',
  ask: async ([, path]: Ref, method: string) =>
    method === 'Text.GetText' ? path : /^\d/.test(path) ? { valuetext: path } : {},
  processOf: async () => 1,
}));

it.each([
  ['/ /', '03 15 2025', '03/15/2025'],
  [': \u202f', '09 30 AM', '09:30 AM'],
  [':', '09 0', null],
  [': \u202f', '09 30 --', null],
])('typed into the date field of a page, with %s between: %s', async (between, parts, text) => {
  const element = { name: 'Due', bounds: { x: 0, y: 0, width: 90, height: 20 } } as NativeElement;
  const signs = ['', ...between.split(' '), ''];
  const entry = new DateEntry({ part: ref('03'), element, parts: parts.split(' ').map(ref), signs });
  entry.key();
  expect(await entry.result()).toEqual({ element, text });
});
