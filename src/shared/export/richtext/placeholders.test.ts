import { expect, it } from 'vitest';
import { fillPlaceholders } from './placeholders';

it('fills tokens by their own key, then by the lower-case one', () => {
  const values = { company: 'Acme $& Co', Team: 'Ops', team: 'no', empty: '' };
  const text = '[[Company]] [[Team]] [[empty]]. [[constructor]] [[my team]] [[x]]';
  expect(fillPlaceholders(text, values)).toBe('Acme $& Co Ops . [[constructor]] [[my team]] [[x]]');
  expect(fillPlaceholders('[[company]]', values, true)).toBe('Acme $&amp; Co');
});
