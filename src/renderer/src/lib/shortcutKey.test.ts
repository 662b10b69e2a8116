import { expect, test } from 'vitest';
import { shortcutKey } from './shortcutKey';

test.each([
  ['Russian', 'Я', 'KeyZ', 'z'],
  ['Arabic, two letters on one key', 'لا', 'KeyB', 'b'],
  ['German, Y and Z exchanged', 'z', 'KeyY', 'z'],
  ['German, a letter of its own', 'ö', 'Semicolon', 'ö'],
  ['Dvorak, a sign in the place of a letter', ';', 'KeyZ', ';'],
  ['no letter', 'Delete', 'Delete', 'delete'],
])('the key of a shortcut: %s', (_layout, key, code, expected) => {
  expect(shortcutKey({ key, code })).toBe(expected);
});
