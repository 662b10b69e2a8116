import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { renameLegacyDatabase } from './legacyName';
import { testFolder } from './testLibrary';

it.each([
  { files: ['vantorelle.db'], moved: true, after: ['dovra.db'] },
  { files: ['vantorelle.db', 'vantorelle.db-wal'], moved: true, after: ['dovra.db', 'dovra.db-wal'] },
  { files: ['dovra.db', 'vantorelle.db'], moved: false, after: ['dovra.db', 'vantorelle.db'] },
  { files: ['vantorelle.db-wal'], moved: false, after: ['vantorelle.db-wal'] },
])('turns $files into $after', ({ files, moved, after }) => {
  const dir = testFolder();
  for (const file of files) writeFileSync(join(dir, file), '');
  expect(renameLegacyDatabase(dir)).toBe(moved);
  expect(readdirSync(dir).sort()).toEqual(after);
});
