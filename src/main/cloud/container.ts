import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { type FileHandle, open, rm } from 'node:fs/promises';
import { PlainError } from '../errors';
import { CloudError } from './cloudError';

/**
 * The container of everything that goes to the service: the magic, a random nonce prefix, then chunks of
 * AES-256-GCM ciphertext, each followed by its tag. Header, index and a last-chunk flag are authenticated
 * with each chunk, so a container that was cut, reordered or spliced does not open.
 */

const MAGIC = Buffer.from('DOVRABK1');
const HEADER = 16;
const CHUNK = 1024 * 1024;
const TAG = 16;
export const KEY_BYTES = 32;
const CIPHER = 'aes-256-gcm';

export class DecryptError extends CloudError {
  override name = 'DecryptError';
  constructor() {
    super('This backup couldn’t be decrypted. It may be damaged, or it isn’t one of yours.');
  }
}

export function encryptedSize(plainSize: number): number {
  return HEADER + plainSize + TAG * Math.max(1, Math.ceil(plainSize / CHUNK));
}

function uint32(value: number): Buffer {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32BE(value);
  return bytes;
}

const nonce = (header: Buffer, index: number) =>
  Buffer.concat([header.subarray(MAGIC.length), uint32(index)]);

const aad = (header: Buffer, index: number, last: boolean) =>
  Buffer.concat([header, uint32(index), Buffer.of(last ? 1 : 0)]);

async function readExactly(file: FileHandle, bytes: Buffer, position: number): Promise<Buffer> {
  for (let filled = 0; filled < bytes.length; ) {
    const { bytesRead } = await file.read(bytes, filled, bytes.length - filled, position + filled);
    if (bytesRead === 0) throw new PlainError('The backup file changed while it was being encrypted');
    filled += bytesRead;
  }
  return bytes;
}

/** The bytes from `start` to `end` in at least one chunk. All chunks share one buffer. */
async function* chunksOf(file: FileHandle, start: number, end: number, chunkSize: number) {
  const buffer = Buffer.allocUnsafe(Math.min(chunkSize, end - start));
  for (let index = 0, offset = start, last = false; !last; index += 1) {
    const bytes = await readExactly(file, buffer.subarray(0, Math.min(chunkSize, end - offset)), offset);
    offset += bytes.length;
    last = offset >= end;
    yield { bytes, index, last };
  }
}

async function writeAll(file: FileHandle, parts: Buffer[]): Promise<void> {
  const { bytesWritten } = await file.writev(parts);
  // A disk that fills up takes a part without an error; writing the rest reports it.
  if (bytesWritten < parts.reduce((sum, part) => sum + part.length, 0))
    await file.writeFile(Buffer.concat(parts).subarray(bytesWritten));
}

/** Writes each group while the next one is made. */
async function writeGroups(dest: string, groups: AsyncIterable<Buffer[]>): Promise<void> {
  // What is opened here is private, and a backup may go to a shared folder.
  const file = await open(dest, 'w', 0o600);
  let writing = Promise.resolve();
  try {
    for await (const parts of groups) {
      await writing;
      writing = writeAll(file, parts);
      // Awaited only after the next read.
      writing.catch(() => {});
    }
    await writing;
  } finally {
    await file.close();
  }
}

/** `dest` is removed when the work fails, unless the source could not even be opened. */
async function convert<T>(source: string, dest: string, work: (file: FileHandle) => Promise<T>): Promise<T> {
  const file = await open(source);
  try {
    return await work(file);
  } catch (error) {
    await rm(dest, { force: true }).catch(() => {});
    throw error;
  } finally {
    await file.close();
  }
}

async function* sealed(file: FileHandle, plainSize: number, key: Buffer): AsyncIterable<Buffer[]> {
  const header = Buffer.concat([MAGIC, randomBytes(HEADER - MAGIC.length)]);
  yield [header];
  for await (const { bytes, index, last } of chunksOf(file, 0, plainSize, CHUNK)) {
    const cipher = createCipheriv(CIPHER, key, nonce(header, index)).setAAD(aad(header, index, last));
    yield [cipher.update(bytes), cipher.final(), cipher.getAuthTag()];
  }
}

async function* opened(file: FileHandle, key: Buffer): AsyncIterable<Buffer[]> {
  const { size } = await file.stat();
  const header = await readExactly(file, Buffer.alloc(HEADER), 0);
  if (!header.subarray(0, MAGIC.length).equals(MAGIC)) throw new DecryptError();
  for await (const { bytes, index, last } of chunksOf(file, HEADER, size, CHUNK + TAG)) {
    // Without a fixed tag length, a chunk cut inside its tag would be checked by a shorter one.
    const decipher = createDecipheriv(CIPHER, key, nonce(header, index), { authTagLength: TAG });
    decipher.setAAD(aad(header, index, last)).setAuthTag(bytes.subarray(-TAG));
    yield [decipher.update(bytes.subarray(0, -TAG)), decipher.final()];
  }
}

/** Seals as many bytes as the source has at the start. */
export async function encryptFile(
  source: string,
  dest: string,
  key: Buffer,
): Promise<{ plainSize: number; size: number }> {
  if (key.length !== KEY_BYTES) throw new PlainError('The backup key is the wrong length');
  return convert(source, dest, async (file) => {
    const { size: plainSize } = await file.stat();
    await writeGroups(dest, sealed(file, plainSize, key));
    return { plainSize, size: encryptedSize(plainSize) };
  });
}

/** `dest` grows as chunks are verified, so it is complete only once the call succeeded. */
export function decryptFile(source: string, dest: string, key: Buffer): Promise<void> {
  return convert(source, dest, (file) =>
    writeGroups(dest, opened(file, key)).catch((error) => {
      // A full disk tells nothing about the container.
      throw 'syscall' in error ? error : new DecryptError();
    }),
  );
}
