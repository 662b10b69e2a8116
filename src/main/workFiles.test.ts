import { existsSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { testFolder } from './db/testLibrary';
import { makeWorkFolder, removeLeftWork, workPath } from './workFiles';

beforeEach(() => {
  vi.stubEnv('TMPDIR', testFolder());
  return () => vi.unstubAllEnvs();
});

test('a run removes what an earlier one on the same library left, and nothing of others', async () => {
  await removeLeftWork('/home/ada/library');
  const left = [await makeWorkFolder('export'), workPath('refresh', '.png')];
  writeFileSync(join(left[0]!, 'guide.html'), '');
  writeFileSync(left[1]!, '');
  await removeLeftWork('/home/ada/other library');
  const others = await makeWorkFolder('sync');
  expect(left.every(existsSync)).toBe(true);

  await removeLeftWork('/home/ada/library');
  expect(readdirSync(process.env.TMPDIR!)).toEqual([others.split('/').at(-1)]);
});
