import { expect, it } from 'vitest';
import { xmlText } from './xmlText';

it('removes what XML forbids and keeps white space, markup and surrogate pairs', () => {
  expect(xmlText('a\0\x08\v\f\x1b\ufffe\uffff\udc00\ud83db')).toBe('ab');
  expect(xmlText('\t\r\n<&>😀\ufffd')).toBe('\t\r\n<&>😀\ufffd');
});
