import { expect, test } from 'vitest';
import type { Step } from '../records';
import { withoutHiddenDetails } from './hiddenDetails';

const FIELD = { name: 'Full name', bounds: { x: 10, y: 10, width: 200, height: 30 } };
const BLUR = { kind: 'blur', id: 'b', reason: 'manual', x: 12, y: 14, width: 90, height: 22 } as const;
const typing = (text: string) => ({ element: FIELD, typed: { text, secret: false } });

test.each([
  ['typed', 'Marta Lindqvist', 'http://shop.example/done?n=Marta+Lindqvist&e=1', 'Full name', undefined],
  ['typed, in a path', 'Marta Lindqvist', 'http://shop.example/marta-lindqvist/', 'Full name', undefined],
  ['typed, but not there', 'Now or later', 'http://shop.example/now', 'Full name', 'http://shop.example/now'],
  [
    'hidden in the address bar',
    '',
    'https://www.shop.example/done?n=Ada',
    'shop.example/done?n=•••',
    undefined,
  ],
  ['hidden before it', '', 'https://shop.example/', '••• shop.example/', 'https://shop.example/'],
])('a later address tells nothing of a text that a blur hides: %s', (_, text, url, ocrText, kept) => {
  const hidden = { annotations: [BLUR], ocrText, capture: text ? typing(text) : { url } } as unknown as Step;
  const later = { annotations: [], ocrText: null, capture: { url } } as unknown as Step;
  expect(withoutHiddenDetails([hidden, later])(later)?.url).toBe(kept);
  const inSight = { ...hidden, annotations: [], ocrText: text || url };
  expect(withoutHiddenDetails([inSight, later])(later)?.url).toBe(url);
});
