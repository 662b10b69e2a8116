import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../db/testLibrary';
import { dropDevelopmentVariables } from './environment';
import { resolveUserData } from './userData';

test.each([
  { there: [], used: 'Dovra' },
  { there: ['Vantorelle'], used: 'Dovra', moved: true },
  { there: ['Vantorelle', 'Dovra'], used: 'Dovra' },
])('with $there there, the folder $used is used', ({ there, used, moved }) => {
  const parent = testFolder();
  for (const folder of there) {
    mkdirSync(join(parent, folder));
    writeFileSync(join(parent, folder, 'from'), folder);
  }
  expect(resolveUserData(join(parent, 'Dovra'))).toBe(join(parent, used));
  expect(existsSync(join(parent, 'Vantorelle'))).toBe(there.includes('Vantorelle') && !moved);
  expect(existsSync(join(parent, 'Dovra', 'from'))).toBe(there.length > 0);
});

test('an installed copy keeps only the variable that names the user-data folder', () => {
  const env = { VANTORELLE_EXPORT_DIR: '/tmp', VANTORELLE_USER_DATA: '/data', HOME: '/home/sam' };
  dropDevelopmentVariables(env);
  expect(env).toEqual({ VANTORELLE_USER_DATA: '/data', HOME: '/home/sam' });
});
