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
