import { mkdirSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ChosenFiles, ChosenFolders } from './allowLists';
import { testFolder } from './db/testLibrary';

test('a chosen folder counts in any spelling, folders inside it do not', () => {
  const folders = new ChosenFolders();
  folders.allow('/home/sam/Exports/');
  for (const folder of ['/home/sam/Exports', '/home/sam/Exports//', '/home/sam/x/../Exports'])
    expect(folders.has(folder)).toBe(true);
  for (const folder of ['/home/sam/Exports/Guides', '/home/sam/Exports\\', '/home/sam', '', null, 7])
    expect(() => folders.assert(folder)).toThrow('Choose where to save first.');
});

test('when very many files were picked, the oldest is forgotten, and strange names are never allowed', () => {
  const files = new ChosenFiles();
  for (let count = 1; count <= 10_000; count++) files.allow(`/guides/${count}.dovra`);
  files.allow('/guides/1.dovra');
  expect(files.has('/guides/1.dovra')).toBe(true);
  files.allow('/guides/10001.dovra');
  expect(files.has('/guides/1.dovra')).toBe(false);
  expect(files.has('/guides/2.dovra')).toBe(true);

  for (const strange of ['', '/a\0b', undefined]) {
    files.allow(strange);
    expect(() => files.assert(strange)).toThrow('Choose the file with the Import button');
  }
});

test.each([ChosenFolders, ChosenFiles])(
  'other letter case counts only where it leads to the same place',
  (List) => {
    const at = join.bind(null, testFolder());
    for (const name of ['out', 'OUT']) mkdirSync(at(name));
    // As on a file system that ignores case.
    symlinkSync(at('out'), at('Out'));
    const list = new List();
    list.allow(at('out'));
    expect(['out', 'Out', 'OUT', 'ouT'].map((name) => list.has(at(name)))).toEqual([
      true,
      true,
      false,
      false,
    ]);
  },
);
