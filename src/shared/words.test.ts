import { expect, test } from 'vitest';
import { coverBoxes, pickedText, wordsIn } from './words';

const line = (text: string, y: number) => ({
  text,
  words: text.split(' ').map((word, place) => ({ text: word, x: place * 20, y, width: 10, height: 10 })),
});
const lines = [line('a b c d', 0), line('e f', 20)];

test('a drag takes the words that it overlaps, not those that it only touches', () => {
  expect(pickedText(wordsIn(lines, { x: 10, y: 5, width: 35, height: 20 }))).toBe('b c\nf');
});

test('neighbouring words share one box', () => {
  const picked = wordsIn(lines, { x: 0, y: 0, width: 99, height: 15 }).filter(({ text }) => text !== 'c');
  expect(coverBoxes(picked.reverse())).toEqual([
    { x: -2, y: -2, width: 34, height: 14 },
    { x: 58, y: -2, width: 14, height: 14 },
  ]);
});
