import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { newElement, patchElement } from '../canvas/elements';
import { createDesignStore, type Direction } from './designStore';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function studio() {
  const now = createDesignStore('unknown').getState;
  const renameAfter = (ms: number, name: string) => {
    vi.advanceTimersByTime(ms);
    now().set({ name });
  };
  return { now, renameAfter, undoNames: () => now().undo.map(({ name }) => name) };
}

test('a run of quick changes is one undo entry, and a change after undo starts a new one', () => {
  const { now, renameAfter, undoNames } = studio();
  for (const name of ['a', 'b', 'c']) renameAfter(500, name);
  renameAfter(700, 'd');
  expect(undoNames()).toEqual(['Modern', 'c']);
  now().doUndo();
  renameAfter(0, 'e');
  expect([undoNames(), now().redo]).toEqual([['Modern', 'c'], []]);
  now().doUndo();
  now().doUndo();
  expect(now()).toMatchObject({ work: { name: 'Modern' }, dirty: true });
  now().doRedo();
  expect(now().work.name).toBe('c');
});

test('only the last 100 changes can be undone', () => {
  const { renameAfter, undoNames } = studio();
  for (let count = 1; count <= 101; count += 1) renameAfter(700, String(count));
  expect([undoNames().length, undoNames()[0]]).toEqual([100, '1']);
});

test('a whole drag is one undo entry', () => {
  const { now } = studio();
  const before = now().work;
  const at = (x: number) => patchElement(before.cover.elements, before.cover.elements[0]!.id, { x });
  for (const x of [1, 2]) now().dragElements(at(x));
  now().commitElements(at(2));
  expect(now().undo).toEqual([before]);
});

test.each<[Direction, string, string]>([
  ['front', 'a', 'bca'],
  ['up', 'a', 'bac'],
  ['up', 'c', 'abc'],
  ['down', 'a', 'abc'],
  ['back', 'c', 'cab'],
])('reordering %s with %s selected gives %s', (dir, selected, order) => {
  const { now } = studio();
  now().setCover({ elements: [...'abc'].map((id) => ({ ...newElement('line'), id })) });
  now().select(selected);
  now().reorder(dir);
  expect(now().work.cover.elements.map(({ id }) => id)).toEqual([...order]);
});
