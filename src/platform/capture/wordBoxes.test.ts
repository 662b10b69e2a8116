import { expect, test } from 'vitest';
import { withoutCursor } from './wordBoxes';

test.each([
  ['[192.168.13.89', '[192.168.13.89 (Allowed IP)', '192.168.13.89'],
  ['|4111', '|4111 1111 1111 1111', '4111'],
  ['[see', 'more [see below]', '[see'],
  ['|Name|', '|Name| Town|', '|Name|'],
])('“%s” in “%s” is “%s”', (word, line, meant) => expect(withoutCursor(word, line)).toBe(meant));
