import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../db/testLibrary';
import { guideFilesIn } from './openedFiles';

test('guide files are found in the folder that the start ran in, whatever the case of their ending', () => {
  const folder = testFolder();
  for (const name of ['a.dovra', 'notes.txt', 'B.FLGG']) writeFileSync(join(folder, name), '');
  mkdirSync(join(folder, 'folder.dovra'));
  const args = ['--hidden', 'a.dovra', 'notes.txt', join(folder, 'B.FLGG'), 'gone.dovra', 'folder.dovra'];
  args.push('notes.txt/below.dovra', `${'long'.repeat(100)}.dovra`);
  expect(guideFilesIn(args, folder)).toEqual([join(folder, 'a.dovra'), join(folder, 'B.FLGG')]);
});
