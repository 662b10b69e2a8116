import { existsSync, mkdirSync, readdirSync, renameSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { testFolder } from './db/testLibrary';
import { replaceWhole } from './export/files';
import { makeWorkFolder, removeLeftWork, workPath } from './workFiles';

/** Outside the temporary folder. */
let home: string;

beforeEach(() => {
  home = testFolder();
  vi.stubEnv('TMPDIR', testFolder());
  return () => vi.unstubAllEnvs();
});

test('a run removes what an earlier one on the same library left, and nothing of others', async () => {
  const [library, other] = [join(home, 'library'), join(home, 'other library')];
  await removeLeftWork(library);
  const left = [await makeWorkFolder('export'), workPath('refresh', '.png')];
  writeFileSync(join(left[0]!, 'guide.html'), '');
  writeFileSync(left[1]!, '');
  await removeLeftWork(other);
  const others = await makeWorkFolder('sync');
  expect(left.every(existsSync)).toBe(true);

  await removeLeftWork(library);
  expect(readdirSync(process.env.TMPDIR!)).toEqual([others.split('/').at(-1)]);
});

/** Begins to replace a file and never comes to the end, like a run that is killed. */
const beginToReplace = (path: string) =>
  new Promise<string>((begun) => {
    replaceWhole(path, (beside) => {
      writeFileSync(beside, 'half');
      begun(beside);
      return new Promise(() => {});
    });
  });

test('a run removes the half-written files of an earlier one, also from a drive that was away', async () => {
  const [library, drive] = [join(home, 'library'), join(home, 'Ann’s "drive" $HOME')];
  const left = () => readdirSync(join(library, 'unfinished')).length;
  mkdirSync(drive);
  await removeLeftWork(library);
  const target = join(home, 'Guide.pdf');
  writeFileSync(target, 'whole');
  await beginToReplace(target);
  await beginToReplace(join(drive, 'Guide.dovra'));
  renameSync(drive, `${drive} away`);

  const removed = removeLeftWork(library);
  const running = await beginToReplace(target);
  await removed;
  await expect.poll(left).toBe(2);
  expect(
    readdirSync(home)
      .filter((name) => name.startsWith('Guide'))
      .sort(),
  ).toEqual([target, running].map((path) => basename(path)));

  renameSync(`${drive} away`, drive);
  await removeLeftWork(library);
  await expect.poll(left).toBe(0);
  expect(readdirSync(drive)).toEqual([]);
});
