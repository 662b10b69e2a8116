import { expect, it } from 'vitest';
import { HIT_END, HIT_START, highlightParts } from './search';

it.each([
  ['a {b} c {d} e', ['a ', '*b', ' c ', '*d', ' e']],
  ['{b}{} e', ['*b', ' e']],
  ['', []],
])('splits %s at its marks', (snippet, parts) => {
  const marked = snippet.replaceAll('{', HIT_START).replaceAll('}', HIT_END);
  expect(highlightParts(marked).map((part) => (part.hit ? `*${part.text}` : part.text))).toEqual(parts);
});
