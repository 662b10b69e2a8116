import { expect, it } from 'vitest';
import { emptySop } from '../export/sop';
import { noApproval } from '.';
import { nextRevision, suggestedRevision } from './revision';

it.each([
  ['1.0', '1.1'],
  ['1.9', '1.10'],
  ['1.09', '1.10'],
  ['Rev 7', 'Rev 8'],
  ['v2 draft', 'v3 draft'],
  ['20250601123456789', '20250601123456790'],
  ['B', 'C'],
  ['Z', 'Z.1'],
  ['Final', 'Finam'],
  ['Ω', 'Ω.1'],
  [' ', '1.0'],
])('after revision "%s" comes "%s"', (current, next) => {
  expect(nextRevision(current)).toBe(next);
});

it('suggests a new revision only after an approval', () => {
  const sop = { ...emptySop, revision: ' 2.0 ' };
  const event = { action: 'approved' as const, at: '', by: '', note: '', revision: '' };
  expect(suggestedRevision(noApproval, sop)).toBe('2.0');
  expect(suggestedRevision(noApproval, { ...sop, revision: ' ' })).toBe('1.0');
  expect(suggestedRevision({ ...noApproval, history: [event] }, sop)).toBe('2.1');
  const history = ['2.0', '2.1', '2.2'].map((revision) => ({ ...event, revision }));
  expect(suggestedRevision({ ...noApproval, history }, sop)).toBe('2.3');
});
