import { expect, test } from 'vitest';
import { HANDLES, type Handle, handlePoint, resizeRect } from './handles';

const r = { x: 100, y: 100, width: 200, height: 100 };

test('a handle dragged to its own place changes nothing', () => {
  for (const keep of [true, false])
    for (const handle of HANDLES) expect(resizeRect(r, handle, handlePoint(r, handle), keep, 4)).toEqual(r);
});

test.each<[string, Handle, { x: number; y: number }, boolean, typeof r]>([
  ['corner follows', 'nw', { x: 80, y: 150 }, false, { x: 80, y: 150, width: 220, height: 50 }],
  ['edge changes one side', 'e', { x: 350, y: 999 }, false, { x: 100, y: 100, width: 250, height: 100 }],
  ['past the opposite side', 'w', { x: 900, y: 0 }, false, { x: 292, y: 100, width: 8, height: 100 }],
  ['corner in proportion', 'se', { x: 500, y: 100 }, true, { x: 100, y: 100, width: 400, height: 200 }],
  ['edge in proportion', 's', { x: 0, y: 300 }, true, { x: 0, y: 100, width: 400, height: 200 }],
  ['smallest in proportion', 'nw', { x: 900, y: 900 }, true, { x: 284, y: 192, width: 16, height: 8 }],
])('%s', (_, handle, pointer, keep, expected) => {
  expect(resizeRect(r, handle, pointer, keep, 8)).toEqual(expected);
});
