import { expect, test } from 'vitest';
import { dragBox, type Handle, type Pull } from './dragBox';

const shape = (x: number, y: number, w: number, h: number) => ({ kind: 'shape' as const, x, y, w, h });
const text = shape(20, 45, 60, 8);
const small = shape(10, 10, 20, 10);
const line = { ...shape(15, 30, 20, 0), kind: 'line' as const };

test.each<[string, typeof small | typeof line, Handle, Pull, number[], number[][]]>([
  ['a move snaps centre and middle', text, 'move', { dx: 0.5, dy: 0.2 }, [20, 46, 60, 8], [[50], [50]]],
  ['Alt turns snapping off', text, 'move', { dx: 0.5, dy: 0.2, altKey: true }, [20.5, 45.2, 60, 8], [[], []]],
  ['Shift keeps the top', small, 'move', { dx: 5, dy: -3, shiftKey: true }, [15, 10, 20, 10], [[], []]],
  [
    'Shift keeps the left on a tie',
    small,
    'move',
    { dx: 3, dy: 3, shiftKey: true },
    [10, 13, 20, 10],
    [[], []],
  ],
  ['a corner snaps each edge', small, 'se', { dx: 19.5, dy: 79.4 }, [10, 10, 40, 90], [[50], [100]]],
  ['start edges stop before the ends', small, 'nw', { dx: 30, dy: 30 }, [29, 19, 1, 1], [[], []]],
  ['end edges stop after the starts', small, 'se', { dx: -25, dy: -15 }, [10, 10, 1, 1], [[], []]],
  [
    'any resize widens a sliver',
    shape(10, 10, 0, 10),
    's',
    { dx: 9, dy: 1.234 },
    [10, 10, 1, 11.23],
    [[], []],
  ],
  ['a line stays flat', line, 'e', { dx: 5, dy: 5 }, [15, 30, 25, 0], [[], []]],
])('%s', (_, orig, handle, pull, [x, y, w, h], [across, down]) => {
  expect(dragBox(orig, handle, pull, [])).toEqual({ box: { x, y, w, h }, lines: { x: across, y: down } });
});

test('the first edge in reach wins over a nearer one, and the first of two equally near targets', () => {
  const moved = (...others: (typeof small)[]) => dragBox(small, 'move', { dx: 30, dy: 0 }, others);
  expect(moved(shape(0, 70, 39.25, 5))).toMatchObject({ box: { x: 39.25 }, lines: { x: [39.25] } });
  expect(moved(shape(40.5, 70, 50, 5), shape(0, 70, 39.5, 5)).box.x).toBe(40.5);
});
