import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../db/testLibrary';
import { safeFileName, safeRelative } from './names';

test.each([
  ['Q3: Plan / Review?', 'Q3 Plan Review'],
  ['con.report', '_con.report'],
  ['LPT1 ', '_LPT1'],
  ['console', 'console'],
  ['...', 'Guide'],
  ['\t\0', 'Guide'],
  ['Done. ', 'Done'],
  [`${'a'.repeat(99)} ${'b'.repeat(20)}`, 'a'.repeat(99)],
])('the title %j names the file %j', (title, name) => {
  expect(safeFileName(title)).toBe(name);
});

test('long names in any script can be written', () => {
  for (const letter of ['漢', '🗝️', 'é'])
    writeFileSync(join(testFolder(), `${safeFileName(letter.repeat(150))} (2).pdf`), '');
});

test.each(['', '/etc/passwd', '../x.txt', 'a/../../x', 'C:\\x.txt', 'c:x', '\\\\server\\x', 'a\\..\\..\\x'])(
  'the path %j leads out of the export',
  (path) => {
    expect(() => safeRelative(path)).toThrow(`Invalid file name in export: ${path}`);
  },
);

test('paths inside the export stay', () => {
  expect(safeRelative('images/./x/../01-save.png')).toBe(join('images', '01-save.png'));
});
