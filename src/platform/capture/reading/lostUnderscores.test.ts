import { expect, test } from 'vitest';
import type { RecognizedWord } from '../types';
import { withUnderscores } from './lostUnderscores';

const [WIDTH, HEIGHT] = [200, 40];

/** Letters are ten pixels wide, and stand on the row 30. */
function word(text: string, x: number): RecognizedWord {
  const letters = Array.from(text, (_, at) => x + at * 10);
  return { text, letters, x, y: 10, width: text.length * 10, height: 20 };
}

/** From one corner to the other, black unless told. */
type Stroke = [left: number, top: number, right: number, bottom: number, shade?: number];

function read(words: RecognizedWord[], strokes: Stroke[]) {
  const ink = Buffer.alloc(WIDTH * HEIGHT, 255);
  for (const [left, top, right, bottom, shade = 0] of strokes)
    for (let y = top; y < bottom; y++) ink.fill(shade, y * WIDTH + left, y * WIDTH + right);
  return withUnderscores({ text: '', words }, { ink, width: WIDTH, height: HEIGHT });
}

test.each<[string, number, Stroke[], boolean]>([
  ['an underscore', 92, [[81, 32, 91, 34]], true],
  ['an underscore thinner than a pixel', 92, [[81, 32, 91, 33, 131]], true],
  ['nothing', 92, [], false],
  ['a dash', 92, [[81, 20, 91, 22]], false],
  [
    'the foot of a letter',
    92,
    [
      [81, 28, 91, 30],
      [85, 12, 87, 28],
    ],
    false,
  ],
  [
    'the foot of an "L"',
    92,
    [
      [81, 28, 91, 30],
      [81, 12, 83, 28],
    ],
    false,
  ],
  ['an underscore with a blank on either side', 98, [[84, 32, 94, 34]], false],
  [
    'an underscore under the line of a link',
    88,
    [
      [20, 31, 178, 32],
      [80, 34, 88, 36],
    ],
    true,
  ],
  ['the line of a link, as wide as an underscore', 92, [[20, 32, 182, 34]], true],
  ['the line of a link, as wide as a blank', 87, [[20, 32, 177, 34]], false],
  ['the line under a whole row', 92, [[0, 32, 200, 34]], false],
])('between two words stands %s', (_, next, strokes, isJoined) => {
  const { text } = read([word('okafor', 20), word('b@mail.hu', next)], strokes);
  expect(text).toBe(isJoined ? 'okafor_b@mail.hu' : 'okafor b@mail.hu');
});

test('an underscore gets its place, also where the box of a word takes it in', () => {
  const before = { ...word('tom', 0), width: 41 };
  expect(read([before, word('b@mail.hu', 44)], [[31, 32, 41, 34]]).words).toEqual([
    { ...word('tom_b@mail.hu', 0), letters: [0, 10, 20, 31, ...word('b@mail.hu', 44).letters!], width: 134 },
  ]);
});
