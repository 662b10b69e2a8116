import { expect, test } from 'vitest';
import { lostPicturesText } from './lostPictures';

test.each([
  [1, '1 picture is damaged in the file and couldn’t be brought back: 1.'],
  [5, '5 pictures are damaged in the file and couldn’t be brought back: 1, 2, 3, 4, 5.'],
  [7, '7 pictures are damaged in the file and couldn’t be brought back: 1, 2, 3, 4, 5 and 2 more.'],
])('%i lost pictures are named, but no endless list of them', (count, text) => {
  expect(lostPicturesText(Array.from({ length: count }, (_, place) => String(place + 1)))).toBe(text);
});
