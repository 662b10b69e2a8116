import { createHash, createHmac, randomBytes, webcrypto } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, it } from 'vitest';
import { testFolder } from '../db/testLibrary';
import { decryptFile, encryptedSize, encryptFile } from './container';
import { describePictures, openPicture, sealPicture } from './sealedPictures';

const MIB = 1_048_576;
const key = randomBytes(32);
let at: (name: string) => string;
beforeEach(() => {
  const folder = testFolder();
  at = (name) => join(folder, name);
});

async function seal(plain: Buffer): Promise<Buffer> {
  writeFileSync(at('plain'), plain);
  await encryptFile(at('plain'), at('sealed'), key);
  return readFileSync(at('sealed'));
}

/** A second reader, written from the format's description with WebCrypto. */
async function openIndependently(file: Buffer): Promise<Buffer> {
  expect(file.toString('ascii', 0, 8)).toBe('DOVRABK1');
  const secret = await webcrypto.subtle.importKey('raw', key, 'AES-GCM', false, ['decrypt']);
  const parts: Buffer[] = [];
  for (let start = 16; start < file.length; start += MIB + 16) {
    const index = [0, 0, 0, parts.length];
    const last = start + MIB + 16 >= file.length;
    const iv = Uint8Array.from([...file.subarray(8, 16), ...index]);
    const additionalData = Uint8Array.from([...file.subarray(0, 16), ...index, Number(last)]);
    const chunk = Uint8Array.from(file.subarray(start, start + MIB + 16));
    parts.push(
      Buffer.from(await webcrypto.subtle.decrypt({ name: 'AES-GCM', iv, additionalData }, secret, chunk)),
    );
  }
  return Buffer.concat(parts);
}

it.each([
  [0, 32],
  [1, 33],
  [MIB, 1_048_608],
  [MIB + 1, 1_048_625],
])('seals %i bytes into %i', async (plainSize, size) => {
  const plain = randomBytes(plainSize);
  const sealed = await seal(plain);
  expect([sealed.length, encryptedSize(plainSize)]).toEqual([size, size]);
  expect((await openIndependently(sealed)).equals(plain)).toBe(true);
  await decryptFile(at('sealed'), at('opened'), key);
  expect(readFileSync(at('opened')).equals(plain)).toBe(true);
});

it('refuses a container that was tampered with, and leaves no file', async () => {
  const plain = randomBytes(2 * MIB + 5);
  const [sealed, other, empty] = [await seal(plain), await seal(plain), await seal(Buffer.alloc(0))];
  const chunk = (file: Buffer, index: number) =>
    file.subarray(16 + index * (MIB + 16), 16 + (index + 1) * (MIB + 16));
  const header = sealed.subarray(0, 16);
  const flipped = (place: number) => [sealed.map((byte, each) => (each === place ? byte ^ 1 : byte))];
  const damaged = {
    magic: flipped(0),
    nonce: flipped(9),
    lastByte: flipped(sealed.length - 1),
    swapped: [header, chunk(sealed, 1), chunk(sealed, 0), chunk(sealed, 2)],
    spliced: [header, chunk(sealed, 0), chunk(other, 1), chunk(sealed, 2)],
    cutAtChunk: [header, chunk(sealed, 0), chunk(sealed, 1)],
    cutInTag: [empty.subarray(0, 28)],
    onlyHeader: [header],
    appended: [sealed, Buffer.of(0)],
  };
  for (const [name, parts] of Object.entries(damaged)) {
    writeFileSync(at(name), Buffer.concat(parts));
    await expect(decryptFile(at(name), at('opened'), key), name).rejects.toThrow(
      'This backup couldn’t be decrypted. It may be damaged, or it isn’t one of yours.',
    );
    expect(existsSync(at('opened')), name).toBe(false);
  }
  await expect(decryptFile(at('sealed'), at('opened'), randomBytes(32))).rejects.toThrow('decrypted');
  await expect(decryptFile(at('sealed'), at('no folder/opened'), key)).rejects.toThrow('ENOENT');
});

it('carries a picture under a keyed id, unless it changed meanwhile', async () => {
  const tmp = testFolder();
  writeFileSync(at('source'), 'pixels');
  const [picture] = await describePictures(new Map([['a.png', at('source')]]), key);
  const digest = createHash('sha256').update('pixels').digest('hex');
  expect(picture!.id).toBe(createHmac('sha256', key).update(`a.png\x00${digest}`).digest('hex').slice(0, 32));
  const sealed = await sealPicture(picture!, key, tmp);
  expect(readFileSync(sealed)).toHaveLength(picture!.size);
  expect((await openIndependently(readFileSync(sealed))).toString()).toBe('\x00\x05a.pngpixels');
  await openPicture(sealed, key, at('out'), tmp);
  expect(readFileSync(at('out/a.png'), 'utf8')).toBe('pixels');

  writeFileSync(at('source'), 'Pixels');
  await expect(sealPicture(picture!, key, tmp)).rejects.toThrow('A picture changed');
  expect(readdirSync(tmp)).toHaveLength(1);
});

it.each(['\x00\x04../apixels', '\x00\x02..', '\x00\x09short', '\x00\x00pixels', '\x00'])(
  'writes no picture for the plaintext %j',
  async (plain) => {
    await seal(Buffer.from(plain));
    await expect(openPicture(at('sealed'), key, at('out'), at(''))).rejects.toThrow('isn’t valid');
    expect(readdirSync(at('')).sort()).toEqual(['plain', 'sealed']);
  },
);
