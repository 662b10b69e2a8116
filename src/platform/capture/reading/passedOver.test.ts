import { expect, test } from 'vitest';
import type { RecognizedLine } from '../types';
import { apartFrom, passedOver } from './passedOver';

const line = (text: string, x: number, y: number): RecognizedLine => ({
  text,
  words: [{ text, x, y, width: 8 * text.length, height: 12 }],
});

test('a column that only the second reading found is kept, other readings of the same words are not', () => {
  const first = [line('Excel', 120, 260), line('Word', 120, 240)];
  const names = [line('Baker', 40, 240), line('Nunez', 40, 260)];
  const icon = line('wv', 40, 100);
  expect(passedOver(first, [icon, ...names, line('Exce1', 121, 259)])).toEqual(names);
});

test('of what was read exactly no other reading is kept, however high its boxes are', () => {
  const line = (text: string, y: number, height: number) => ({
    text,
    words: [{ text, x: 20, y, width: 90, height }],
  });
  const exact = [line('+1-988-470-7403', 104, 9)];
  const above = line('Bearer', 91, 10);
  expect(apartFrom([line('+1-988-470-7408', 96, 23), above], exact)).toEqual([above]);
});
