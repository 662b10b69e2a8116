import { createHash, createHmac, randomUUID } from 'node:crypto';
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isPlainName } from '@shared/transfer/package/guidePackage';
import { PlainError } from '../errors';
import { decryptFile, encryptedSize, encryptFile } from './container';

/** A sealed picture's plaintext is the length of its name (16 bits), the name, then the picture. */
const LENGTH_BYTES = 2;

export interface PictureDescription {
  name: string;
  path: string;
  id: string;
  /** Of the sealed file. */
  size: number;
}

/** Keyed, so that the service can tell which pictures it holds without learning names or contents. */
export function pictureId(name: string, content: Uint8Array, key: Buffer): string {
  const digest = createHash('sha256').update(content).digest('hex');
  return createHmac('sha256', key).update(`${name}\0${digest}`).digest('hex').slice(0, 32);
}

/** `pictures` maps names to paths. */
export async function describePictures(
  pictures: ReadonlyMap<string, string>,
  key: Buffer,
): Promise<PictureDescription[]> {
  const described: PictureDescription[] = [];
  for (const [name, path] of pictures) {
    const content = await readFile(path);
    const size = encryptedSize(LENGTH_BYTES + Buffer.byteLength(name) + content.length);
    described.push({ name, path, id: pictureId(name, content, key), size });
  }
  return described;
}

const workFile = (tmp: string) => join(tmp, `dovra-pic-${randomUUID()}`);

/** Resolves to the sealed file in `tmp`, which the caller removes. */
export async function sealPicture(picture: PictureDescription, key: Buffer, tmp: string): Promise<string> {
  const content = await readFile(picture.path);
  // The id covers every byte, and so the announced size too.
  if (pictureId(picture.name, content, key) !== picture.id)
    throw new PlainError('A picture changed while it was being prepared. Try again.');
  const name = Buffer.from(picture.name);
  const length = Buffer.alloc(LENGTH_BYTES);
  length.writeUInt16BE(name.length);
  const plain = workFile(tmp);
  try {
    await writeFile(plain, [length, name, content]);
    await encryptFile(plain, `${plain}.enc`, key);
    return `${plain}.enc`;
  } finally {
    await rm(plain, { force: true });
  }
}

/** Writes the picture into `dir` under its own name, and resolves to that name. */
export async function openPicture(sealed: string, key: Buffer, dir: string, tmp: string): Promise<string> {
  const plain = workFile(tmp);
  try {
    await decryptFile(sealed, plain, key);
    const bytes = await readFile(plain);
    const end = LENGTH_BYTES + (bytes.length < LENGTH_BYTES ? 0 : bytes.readUInt16BE());
    const name = bytes.toString('utf8', LENGTH_BYTES, end);
    if (bytes.length < end || !isPlainName(name))
      throw new PlainError('A picture in this guide isn’t valid.');
    await mkdir(dir, { recursive: true });
    await writeFile(join(dir, name), bytes.subarray(end));
    return name;
  } finally {
    await rm(plain, { force: true });
  }
}
