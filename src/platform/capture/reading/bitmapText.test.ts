import { expect, test } from 'vitest';
import { apartFrom } from './bitmapText';

test('of what was read exactly no other reading is kept, however high its boxes are', () => {
  const line = (text: string, y: number, height: number) => ({
    text,
    words: [{ text, x: 20, y, width: 90, height }],
  });
  const exact = [line('+1-988-470-7403', 104, 9)];
  const above = line('Bearer', 91, 10);
  expect(apartFrom([line('+1-988-470-7408', 96, 23), above], exact)).toEqual([above]);
});
