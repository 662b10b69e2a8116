import { expect, test, vi } from 'vitest';
import type { LibraryProblem } from '../db/check';
import { askAboutLibrary } from './libraryQuestion';

test.each([
  { given: 'restore', kind: 'damaged', backup: '/a.dovra-backup', answer: 'restore' },
  { given: 'restore', kind: 'foreign', backup: null, answer: 'fresh' },
  { given: 'quit', kind: 'damaged', backup: '/a.dovra-backup', answer: 'quit' },
  { given: 'fresh', kind: 'newer', backup: '/a.dovra-backup', answer: 'quit' },
] as const)('with $given given, a $kind library is answered with $answer', async (row) => {
  vi.stubEnv('VANTORELLE_RECOVERY', row.given);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const problem: LibraryProblem = { kind: row.kind, message: '' };
  expect(await askAboutLibrary(problem, row.backup)).toBe(row.answer);
  vi.unstubAllEnvs();
});
