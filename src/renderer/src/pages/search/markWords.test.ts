import { highlightParts } from '@shared/search';
import { expect, test } from 'vitest';
import { markWords } from './markWords';

/** The marked text with its hits in brackets. */
const marked = (text: string, query: string) =>
  highlightParts(markWords(text, query))
    .map((part) => (part.hit ? `[${part.text}]` : part.text))
    .join('');

test.each([
  ['Save', 'sav sa', '[Sav]e'],
  ['Save', 'sa sav', '[Sa]ve'],
  ['Unsaved saves', '  SAVE ', 'Unsaved [save]s'],
  ['Cost in C++ (2.0)', 'c++ 2.0 (', 'Cost in [C++] ([2.0])'],
  ['A $& sign', 'sign', 'A $& [sign]'],
  ['Save', ' ', 'Save'],
])('in “%s”, “%s” marks %s', (text, query, expected) => {
  expect(marked(text, query)).toBe(expected);
});
