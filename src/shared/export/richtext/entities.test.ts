import { expect, it } from 'vitest';
import { decodeEntities } from './entities';

it.each([
  ['&amp;lt; &AMP; &nbsp;', '&lt; & \u00a0'],
  ['&copy; &constructor; &amp', '&copy; &constructor; &amp'],
  ['&#65;&#x1F600;&#X41;', 'A😀A'],
  ['&#x110000; &#99999999999999999999;', '&#x110000; &#99999999999999999999;'],
])('decodes %s', (text, decoded) => {
  expect(decodeEntities(text)).toBe(decoded);
});
