import { closeSync, openSync, readdirSync, readFileSync, writeFileSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { crc32 } from 'node:zlib';
import { zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { testFolder } from '../../db/testLibrary';
import { Archive, MAX_ENTRIES, MAX_ENTRY } from './archive';
import { writeArchive } from './writeArchive';
import { archiveEnd, directoryRecord, localHeader } from './zipRecords';

const anything = () => MAX_ENTRY;

test('files and texts come back as they were, and only what is wanted', async () => {
  const folder = testFolder();
  const picture = join(folder, 'source.png');
  writeFileSync(picture, Buffer.alloc(300_000, 'pixels'));
  const path = join(folder, 'guide.zip');
  await writeArchive(path, [
    ['guide.json', Buffer.from('{"title":"Büro"}')],
    ['images/a.png', picture],
    ['read-me.txt', Buffer.from('Hello')],
  ]);

  const archive = await Archive.open(path, (name) => (name.endsWith('.txt') ? null : MAX_ENTRY));
  expect(archive.names).toEqual(['guide.json', 'images/a.png']);
  expect(await archive.json('guide.json')).toEqual({ title: 'Büro' });
  expect((await archive.read('images/a.png'))?.equals(readFileSync(picture))).toBe(true);
  expect(await archive.json('images/a.png')).toBeNull();
  expect(await archive.read('read-me.txt')).toBeNull();
});

test('entries whose names lead outside are skipped', async () => {
  const path = join(testFolder(), 'guide.zip');
  const names = ['../x', '/x', 'images/../../x', 'images\\..\\x', 'images/ü.png'];
  writeFileSync(path, zipSync(Object.fromEntries(names.map((name) => [name, Buffer.from('x')]))));
  expect((await Archive.open(path, anything)).names).toEqual(['images/ü.png']);
});

test('an archive that cannot be finished replaces nothing and leaves nothing behind', async () => {
  const folder = testFolder();
  const path = join(folder, 'guide.zip');
  writeFileSync(path, 'older');
  const missing = writeArchive(path, [['images/a.png', join(folder, 'gone.png')]]);
  await expect(missing).rejects.toThrow('ENOENT');
  expect(readdirSync(folder)).toEqual(['guide.zip']);
  expect(readFileSync(path, 'utf8')).toBe('older');
});

const NO_LIMITS = { entries: Infinity, entry: Infinity, total: Infinity };

test('archives grow beyond 65,535 entries and 4 GB', async () => {
  const folder = testFolder();
  const crowded = join(folder, 'crowded.zip');
  const names = Array.from({ length: 70_000 }, (_, place) => `${place}.png`);
  await writeArchive(
    crowded,
    names.map((name) => [name, Buffer.from(name)]),
  );
  const archive = await Archive.open(crowded, anything, NO_LIMITS);
  expect(archive.names).toEqual(names);
  expect(`${await archive.read('69999.png')}`).toBe('69999.png');

  // Most of this file is a hole that takes no room.
  const large = join(folder, 'large.zip');
  const content = Buffer.from('far away');
  const start = 5 * 2 ** 30;
  const sizes = { size: content.length, packedSize: content.length };
  const entry = {
    name: 'a',
    packed: false,
    time: new Date(),
    start,
    large: false,
    crc: crc32(content),
    ...sizes,
  };
  const [header, record] = [localHeader(entry), directoryRecord(entry)];
  const end = archiveEnd(1, record.length, start + header.length + content.length);
  const file = openSync(large, 'w');
  writeSync(file, Buffer.concat([header, content, record, end]), 0, null, start);
  closeSync(file);
  expect(`${await (await Archive.open(large, anything)).read('a')}`).toBe('far away');
});

/** An archive whose directory tells these sizes of its entries, whatever they hold. */
async function declaring(sizes: number[], content = Buffer.alloc(50_000)): Promise<string> {
  const path = join(testFolder(), 'made.zip');
  await writeArchive(
    path,
    sizes.map((_, place) => [`${place}.txt`, content] as const),
  );
  const bytes = readFileSync(path);
  let at = 0;
  for (const size of sizes) {
    at = bytes.indexOf('PK\x01\x02', at + 1, 'latin1');
    bytes.writeUInt32LE(size, at + 24);
  }
  writeFileSync(path, bytes);
  return path;
}

test('sizes are held against the limits before anything is unpacked', async () => {
  const exact = await Archive.open(await declaring([1000]), () => 1000);
  expect(exact.names).toEqual(['0.txt']);
  await expect(Archive.open(await declaring([1, 1001]), () => 1000)).rejects.toThrow(
    '“1.txt” in this file is too large',
  );
  await expect(Archive.open(await declaring([MAX_ENTRY + 1]), () => 2 * MAX_ENTRY)).rejects.toThrow(
    'too large',
  );
  await expect(Archive.open(await declaring(Array(9).fill(MAX_ENTRY)), anything)).rejects.toThrow(
    'This file unpacks to more than 4 GB',
  );
  const crowded = join(testFolder(), 'crowded.zip');
  const names = Array.from({ length: MAX_ENTRIES + 1 }, (_, place) => [place, new Uint8Array()]);
  writeFileSync(crowded, zipSync(Object.fromEntries(names), { level: 0 }));
  await expect(Archive.open(crowded, anything)).rejects.toThrow(
    'This file has too many parts to be a guide or backup',
  );
});

test('an entry that unpacks to more than it declared is stopped there', async () => {
  const archive = await Archive.open(await declaring([1000]), anything);
  await expect(archive.read('0.txt')).rejects.toThrow(
    'This file isn’t a valid archive (0.txt has too many bytes)',
  );
});

test('JSON is read with a byte order mark, and only as far as parsing it harms nobody', async () => {
  const path = join(testFolder(), 'made.zip');
  await writeArchive(path, [
    ['marked.json', Buffer.from('\uFEFF{"a":1}')],
    ['nested.json', Buffer.from('['.repeat(100_000_000))],
    ['crowded.json', Buffer.from(`[${'{},'.repeat(20_000_000)}{}]`)],
    ['named.json', Buffer.from(`{${Array.from({ length: 1_000_000 }, (_, n) => `"${n}a":0`).join()}}`)],
  ]);
  const archive = await Archive.open(path, anything);
  expect(await archive.json('marked.json')).toEqual({ a: 1 });
  expect(await archive.json('nested.json')).toBeNull();
  expect(await archive.json('crowded.json')).toBeNull();
  expect(await archive.json('named.json')).toBeNull();
});

test.each([
  ['is encrypted', 8, 1],
  ['is packed by a method that Dovra can’t unpack', 10, 12],
])('an entry that %s is not called damaged', async (reason, field, value) => {
  const path = await declaring([50_000]);
  const bytes = readFileSync(path);
  bytes.writeUInt16LE(value, bytes.indexOf('PK\x01\x02', 0, 'latin1') + field);
  writeFileSync(path, bytes);
  const archive = await Archive.open(path, anything);
  await expect(archive.read('0.txt')).rejects.toThrow(`This file isn’t a valid archive (0.txt ${reason})`);
});

test('damaged files are told from files that cannot be read', async () => {
  const folder = testFolder();
  const path = join(folder, 'a.zip');
  for (const content of ['', 'no archive']) {
    writeFileSync(path, content);
    await expect(Archive.open(path, anything)).rejects.toThrow('This file isn’t a valid archive (');
  }
  await writeArchive(path, [['a.png', Buffer.from('some pixels')]]);
  const bytes = readFileSync(path);
  bytes[bytes.indexOf('pixels')] = 0;
  writeFileSync(path, bytes);
  const archive = await Archive.open(path, anything);
  await expect(archive.read('a.png')).rejects.toThrow('This file isn’t a valid archive (a.png is damaged)');
  await expect(Archive.open(join(folder, 'gone.zip'), anything)).rejects.toThrow('ENOENT');
});
