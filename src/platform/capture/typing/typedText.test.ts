import { expect, it } from 'vitest';
import type { Field } from '../accessibility/field';
import { type Entry, partTyped } from './typedEntry';
import { insertedText, isTypedOn, typedOnLine, withoutUnit } from './typedText';

it.each([
  ['', 'Ada', 'Ada', true],
  ['Dear , hello', 'Dear Ada, hello', 'Ada', true],
  ['aa', 'aaa', 'a', true],
  ['a boat', 'a big boat', 'big ', true],
  ['the glas', 'the glass', 's', true],
  ['an a', 'an aba', 'ba', true],
  ['old', 'old\nline', '\nline', false],
  ['message', '', '', false],
  ['pick', 'Pickled', 'Pickled', false],
])('%j, then %j', (before, after, inserted, typedOn) => {
  expect(insertedText(before, after)).toBe(inserted);
  expect(isTypedOn(before, after)).toBe(typedOn);
});

it('knows the letters that came before the text was first read, unless all did', () => {
  expect(insertedText('Dear T', 'Dear Tom', 3)).toBe('Tom');
  expect(insertedText('', 'Tom', 9)).toBe('Tom');
  expect(insertedText('My Dear Tom', 'My Dear Tom', 3)).toBe('');
});

it.each([
  ['a whole text that ended like it', 'Boston', 'Dublin', undefined, 'Dublin'],
  ['a whole text that began like it', 'Berlin', 'Bern', undefined, 'Bern'],
  ['a word that ended like it', 'To Boston', 'To Dublin', [3, 9], 'Dublin'],
  ['a word that began like it', 'Berlin, Bonn', 'Bern, Bonn', [1, 4], 'Bern'],
  ['nothing, though its program wrote the text anew', 'Dear Ada', 'Dear Ada!', [0, 9], '!'],
] as const)('knows what was typed in place of %s', (_, before, after, changed, typed) => {
  const letters = typed.length;
  expect(insertedText(before, after, letters, changed)).toBe(typed);
});

it.each([
  ['in place of a word', 'Dear Ada', 'Dear Tom', 3, 'Tom'],
  ['in two places, with old text between them', 'Dear Ada', 'My dear Adam', 5, null],
])('knows what was typed into a page %s', (_, before, after, keys, typed) => {
  const entry = { isRest: false, isPasted: false, keys } as Entry;
  expect(partTyped(entry, { followed: null } as Field, before, after, keys)).toBe(typed);
});

it.each([
  ['accents of their own', 'Hola ', 'Hola está aquí', 11, 'está aquí'],
  ['words chosen from a list', '你好', '你好世界', 8, '世界'],
])('takes no letters before the typed ones for keys of %s', (_, before, after, keys, typed) => {
  expect(insertedText(before, after, keys)).toBe(typed);
});

it('knows what was pasted over a word that began and ended like it', () => {
  expect(insertedText('To Boston', 'To Brighton', 1, [3, 11], true)).toBe('Brighton');
});

it.each([
  ['a command', '$ ', '$ ls', 2, 'ls'],
  ['its program answers at once', '$ ', '$ ls\nnotes\n$ ', 2, 'ls'],
  ['the first letter was there before the line was read', '$ l', '$ ls', 2, 'ls'],
  ['a password', 'Password: ', 'Password: ', 7, ''],
  ['a password, then the next prompt', 'Password: ', 'Password: $ ', 7, ''],
  ['a program wrote all over it', 'page 1\nof many', '$ ls notes\n$ q', 3, null],
])('typed in a terminal: %s', (_, before, after, letters, typed) => {
  expect(typedOnLine(before, after, letters)).toBe(typed);
});

it('tells a pasted command from a pasted password', () => {
  expect(typedOnLine('$ ', '$ ls notes', 1, true)).toBe('ls notes');
  expect(typedOnLine('Password: ', 'Password: \n$ ', 1, true)).toBe('');
});

it.each([
  ['5 min', '10 min', '10'],
  ['1 minute', '-2.5 minutes', '-2.5'],
  ['Page 1 of 17', 'Page 12 of 17', '12'],
  ['12 / 17', '2 / 17', '2'],
  ['12:30', '13:30', '13:30'],
  ['03.04.2026 12:30', '05.04.2026 12:30', '05.04.2026 12:30'],
  ['March 2026', 'April 2026', 'April 2026'],
  ['Mar 2026', 'Mar 2027', 'Mar 2027'],
  ['1F', '2F', '2F'],
])('a number in place of %j, then %j', (before, after, number) => {
  expect(withoutUnit(before, after)).toBe(number);
});
