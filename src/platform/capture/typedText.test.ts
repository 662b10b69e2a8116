import { expect, it } from 'vitest';
import { insertedText, isTypedOn } from './typedText';

it.each([
  ['', 'Ada', 'Ada', true],
  ['Dear , hello', 'Dear Ada, hello', 'Ada', true],
  ['aa', 'aaa', 'a', true],
  ['old', 'old\nline', '\nline', false],
  ['message', '', '', false],
  ['pick', 'Pickled', 'Pickled', false],
])('%j, then %j', (before, after, inserted, typedOn) => {
  expect(insertedText(before, after)).toBe(inserted);
  expect(isTypedOn(before, after)).toBe(typedOn);
});

it('knows the letters that came before the text was first read', () => {
  expect(insertedText('Dear T', 'Dear Tom', 3)).toBe('Tom');
  expect(insertedText('', 'Tom', 9)).toBe('Tom');
});
