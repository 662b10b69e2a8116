import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import type { ExportJob } from '@shared/export/job';
import { strFromU8, unzipSync } from 'fflate';
import { beforeEach, expect, test } from 'vitest';
import { testFolder } from '../db/testLibrary';
import { writeExport } from './writeExport';

let dir: string;
beforeEach(() => {
  dir = join(testFolder(), 'made', 'on demand');
});

const picture = { path: 'images/01.png', data: new Uint8Array([1, 2, 3]) };

function job(fields: Partial<ExportJob>): ExportJob {
  const files = [{ path: 'guide.html', data: '<p>é</p>' }, picture];
  return { format: 'html', target: { dir, name: 'Keys: all' }, files, main: 'guide.html', ...fields };
}

/** The path inside the folder, with the person's consent to replace only this one. */
async function write(fields: Partial<ExportJob> = {}, mayReplace = ''): Promise<string> {
  return relative(dir, await writeExport(job(fields), (path) => path === join(dir, mayReplace)));
}

test('a file replaces only the one that the person picked', async () => {
  expect(await write()).toBe('Keys all.html');
  const files = [{ path: 'guide.html', data: 'new' }];
  expect(await write({ files }, 'Keys all.html')).toBe('Keys all.html');
  expect(readFileSync(join(dir, 'Keys all.html'), 'utf8')).toBe('new');
  expect(await write({}, 'Keys: all.html')).toBe('Keys all (2).html');
  expect(await write({ batch: true }, 'Keys all.html')).toBe('Keys all (3).html');
  expect(readdirSync(dir)).toHaveLength(3);
});

test('a folder is always a new one', async () => {
  const files = [{ path: 'README.md', data: '# Keys' }, picture];
  const folder = { format: 'markdown', files, main: 'README.md' } as const;
  expect(await write(folder)).toBe(join('Keys all', 'README.md'));
  expect(await write(folder)).toBe(join('Keys all (2)', 'README.md'));
  expect(readFileSync(join(dir, 'Keys all (2)', 'images', '01.png'))).toEqual(Buffer.from([1, 2, 3]));
});

test('half a folder never stays', async () => {
  const files = [picture, { path: `${picture.path}/02.png`, data: '' }];
  await expect(write({ format: 'images', files, main: picture.path })).rejects.toMatchObject({
    path: join(dir, 'Keys all', picture.path),
  });
  expect(readdirSync(dir)).toEqual([]);
});

test('pictures can be packed into one file', async () => {
  const files = [
    { path: '01.png', data: 'old' },
    { path: './01.png', data: 'é' },
  ];
  expect(await write({ format: 'images', files, main: '01.png', archive: true })).toBe('Keys all.zip');
  const entries = unzipSync(readFileSync(join(dir, 'Keys all.zip')));
  expect(Object.entries(entries).map(([name, data]) => [name, strFromU8(data)])).toEqual([['01.png', 'é']]);
});

test.each<[Partial<ExportJob>, string]>([
  [{ archive: true }, 'ZIP packaging is only available for image exports'],
  [{ main: 'other.html' }, 'Export is missing its main file'],
  [{ format: 'json', files: [{ path: '../x.txt', data: '' }] }, 'Invalid file name in export: ../x.txt'],
])('a job that cannot be right is refused', async (fields, message) => {
  await expect(write(fields)).rejects.toThrow(message);
  expect(existsSync(join(dir, '..', 'x.txt'))).toBe(false);
});
