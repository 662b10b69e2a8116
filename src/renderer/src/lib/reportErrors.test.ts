import { expect, test } from 'vitest';
import { recentReportErrors, recordReportError } from './reportErrors';

test('the newest twenty failures are kept, short and without secrets', () => {
  for (let n = 0; n < 24; n++) recordReportError('Export', new Error(`failure ${n}`));
  recordReportError('x'.repeat(100), `token=abc123 ${'long '.repeat(1000)}`);
  const errors = recentReportErrors();
  expect(errors).toHaveLength(20);
  expect(errors[0]?.message).toBe('Error: failure 5');
  expect(errors[19]?.source).toHaveLength(80);
  expect(errors[19]?.message).toHaveLength(2000);
  expect(errors[19]?.message).not.toContain('abc123');
});

test('recording never fails, whatever was thrown', () => {
  recordReportError('Rendering', Object.create(null));
  expect(recentReportErrors().at(-1)).toMatchObject({ source: 'Rendering' });
});
