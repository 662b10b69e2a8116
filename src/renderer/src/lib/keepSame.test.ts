import { expect, test } from 'vitest';
import { keepSame } from './keepSame';

const steps = () => [
  { id: 'a', title: 'A', click: null, marks: [{ id: 'm', at: [1, 2] }] },
  { id: 'b', title: 'B', click: { x: 1 }, marks: [] },
];

test('what holds the same stays the same object, wherever it stands in its list', () => {
  const old = steps();
  expect(keepSame(old, steps())).toBe(old);

  const [a, b] = steps() as [ReturnType<typeof steps>[0], ReturnType<typeof steps>[0]];
  const now = [{ ...b, id: 'new' }, { ...a, title: 'Z' }, b];
  const kept = keepSame(old, now);
  expect(kept).toEqual(now);
  expect(kept[2]).toBe(old[1]);
  expect(kept[1]).not.toBe(old[0]);
  expect(kept[1]?.marks).toBe(old[0]?.marks);
});

test.each([
  [{ a: 1, b: undefined }, { a: 1 }],
  [{ a: undefined }, { b: undefined }],
  [[1, 2], [1]],
  [[], {}],
  [{ a: null }, { a: {} }],
  [undefined, [1]],
])('%j and %j are told apart', (old, now) => {
  expect(keepSame<unknown>(old, now)).toStrictEqual(now);
});
