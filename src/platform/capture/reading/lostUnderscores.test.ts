import { expect, test } from 'vitest';
import type { RecognizedWord } from '../types';
import { withUnderscores } from './lostUnderscores';

const [WIDTH, HEIGHT] = [200, 40];

/** Letters are ten pixels wide, and stand on the row 30. */
function word(text: string, x: number): RecognizedWord {
  const letters = Array.from(text, (_, at) => x + at * 10);
  return { text, letters, x, y: 10, width: text.length * 10, height: 20 };
}

/** Black from one corner to the other. */
type Stroke = [left: number, top: number, right: number, bottom: number];

function read(words: RecognizedWord[], strokes: Stroke[]) {
  const ink = Buffer.alloc(WIDTH * HEIGHT, 255);
  for (const [left, top, right, bottom] of strokes)
    for (let y = top; y < bottom; y++) ink.fill(0, y * WIDTH + left, y * WIDTH + right);
  return withUnderscores({ text: '', words }, { ink, width: WIDTH, height: HEIGHT });
}

test.each<[string, Stroke[], boolean]>([
  ['an underscore', [[61, 32, 71, 34]], true],
  ['nothing', [], false],
  ['the line under a link', [[0, 32, 152, 34]], false],
  ['a dash', [[61, 20, 71, 22]], false],
  [
    'the foot of a letter',
    [
      [61, 28, 71, 30],
      [65, 12, 67, 28],
    ],
    false,
  ],
])('between two words stands %s', (_, strokes, isJoined) => {
  const { text } = read([word('okafor', 0), word('b@mail.hu', 72)], strokes);
  expect(text).toBe(isJoined ? 'okafor_b@mail.hu' : 'okafor b@mail.hu');
});

test('an underscore gets its place, also where the box of a word takes it in', () => {
  const before = { ...word('tom', 0), width: 41 };
  expect(read([before, word('b@mail.hu', 44)], [[31, 32, 41, 34]]).words).toEqual([
    { ...word('tom_b@mail.hu', 0), letters: [0, 10, 20, 31, ...word('b@mail.hu', 44).letters!], width: 134 },
  ]);
});
