import { existsSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, describe, expect, it } from 'vitest';
import { testFolder } from '../db/testLibrary';
import { GuideFiles } from './files';
import { MAX_IMAGE_BYTES, storeImage } from './images';

let root: string;
let files: GuideFiles;

beforeEach(() => {
  root = join(testFolder(), 'guides');
  files = new GuideFiles(root);
});

describe('GuideFiles', () => {
  it.each(['', '.', '..', '../guides-other', 'a/..', '/..'])('refuses the guide id "%s"', (id) => {
    expect(() => files.dirFor(id)).toThrow(`Invalid guide id: ${id}`);
    expect(() => files.removeGuide(id)).toThrow('Invalid guide id');
  });

  it.each(['', '.', '..', '../other/x.png', 'a/../../x.png'])('refuses the file name "%s"', (file) => {
    expect(() => files.pathFor('g', file)).toThrow(`Invalid image path: ${file}`);
    expect(() => files.copyFile('g', 'h', file)).toThrow('Invalid image path');
  });

  it('copies and removes pictures, and minds nothing that is gone', () => {
    writeFileSync(join(files.ensureDir('a'), 'x.png'), 'x');
    writeFileSync(files.pathFor('a', 'y.png'), 'y');
    files.copyGuide('a', 'b');
    files.copyGuide('none', 'c');
    files.copyFile('a', 'd', 'x.png');
    files.copyFile('a', 'd', 'none.png');
    files.removeFile('b', 'x.png');
    files.removeFile('b', 'x.png');
    files.removeGuide('a');
    files.removeGuide('a');
    expect(readdirSync(root).sort()).toEqual(['b', 'd']);
    expect(readdirSync(files.dirFor('b'))).toEqual(['y.png']);
    expect(readdirSync(files.dirFor('d'))).toEqual(['x.png']);
  });

  it('removes the pictures of a guide whose import was cut off, and no others', () => {
    writeFileSync(join(files.ensureDir('earlier'), 'x.png'), 'x');
    files.noteUnfinished('earlier');
    files.noteUnfinished('finished')();
    for (const id of ['cut off', 'arrived']) files.noteUnfinished(id);
    for (const id of ['finished', 'cut off', 'arrived'])
      writeFileSync(join(files.ensureDir(id), 'x.png'), 'x');
    files.removeUnfinished((id) => id === 'arrived');
    expect(readdirSync(root).sort()).toEqual(['arrived', 'earlier', 'finished']);
  });
});

describe('storeImage', () => {
  function png(width: number, height: number, length = 24): Uint8Array {
    const bytes = Buffer.alloc(length);
    bytes.write('\x89PNG\r\n\x1a\n\0\0\0\rIHDR', 'latin1');
    bytes.writeUInt32BE(width, 16);
    bytes.writeUInt32BE(height, 20);
    return bytes;
  }

  it.each([
    ['png', png(16_384, 6_000)],
    ['png', png(1, 1, MAX_IMAGE_BYTES)],
    ['jpg', Buffer.from([0xff, 0xd8, 0xff, 0xe0])],
    ['webp', Buffer.from('RIFF....WEBP')],
    ['gif', Buffer.from('GIF89a')],
  ])('keeps a %s under a fresh name', (extension, bytes) => {
    const name = storeImage(files, 'g', bytes);
    expect(name).toMatch(new RegExp(`^[0-9a-f-]{36}\\.${extension}$`));
    expect(readdirSync(files.dirFor('g'))).toEqual([name]);
  });

  it.each([
    ['Image is larger than 50 MB', png(1, 1, MAX_IMAGE_BYTES + 1)],
    ['Unsupported image. Use PNG, JPG, WebP or GIF.', Buffer.from('BM..............')],
    ['That picture is too large to use (20000 × 100 pixels; ', png(20_000, 100)],
    ['That picture is too large to use (12000 × 9000 pixels; ', png(12_000, 9_000)],
  ])('refuses with "%s"', (message, bytes) => {
    expect(() => storeImage(files, 'g', bytes)).toThrow(message);
    expect(existsSync(root)).toBe(false);
  });
});
