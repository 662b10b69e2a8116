import { stat } from 'node:fs/promises';
import { buffer } from 'node:stream/consumers';
import { crc32 } from 'node:zlib';
import { type Entry, fromRandomAccessReaderPromise, type ZipFile } from 'yauzl';
import { PlainError } from '../errors';
import { FileReader } from './fileReader';

/** What archives that are to be read again must keep to. */
export const MAX_ENTRIES = 50_000;
export const MAX_ENTRY = 512 * 1024 * 1024;
export const MAX_TOTAL = 4 * 1024 * 1024 * 1024;
const MAX_NAME = 400;

/** The most bytes that an entry may unpack to; null leaves the entry out. */
export type EntryLimit = (name: string) => number | null;

/**
 * A ZIP archive on disk that may come from anywhere. Its directory is read and held against the limits at
 * once, its content entry by entry when it is asked for.
 */
export class Archive {
  private constructor(
    private readonly zip: ZipFile,
    private readonly entries: ReadonlyMap<string, Entry>,
  ) {}

  static open(path: string, limitOf: EntryLimit): Promise<Archive> {
    return readable(async () => {
      const { size } = await stat(path);
      const zip = await fromRandomAccessReaderPromise(new FileReader(path), size, { autoClose: false });
      return new Archive(zip, await wantedEntries(zip, limitOf));
    });
  }

  get names(): string[] {
    return [...this.entries.keys()];
  }

  /** The content of an entry; null when there is none of this name. It never exceeds the declared size. */
  async read(name: string): Promise<Buffer | null> {
    const entry = this.entries.get(name);
    if (!entry) return null;
    return readable(async () => {
      const bytes = await buffer(await this.zip.openReadStreamPromise(entry));
      if (crc32(bytes) !== entry.crc32) throw new Error(`${name} is damaged`);
      return bytes;
    });
  }

  /** Null when the entry is missing or holds no JSON. */
  async json(name: string): Promise<unknown> {
    const bytes = await this.read(name);
    try {
      return bytes && JSON.parse(bytes.toString());
    } catch {
      return null;
    }
  }
}

async function wantedEntries(zip: ZipFile, limitOf: EntryLimit): Promise<Map<string, Entry>> {
  const entries = new Map<string, Entry>();
  let count = 0;
  let total = 0;
  for await (const entry of zip.eachEntry()) {
    const { fileName: name, uncompressedSize: size } = entry;
    const limit = name.length > MAX_NAME ? null : limitOf(name);
    if (limit === null) continue;
    count += 1;
    total += size;
    if (count > MAX_ENTRIES) throw new PlainError('This file has too many parts to be a guide or backup');
    if (size > Math.min(limit, MAX_ENTRY))
      throw new PlainError(`“${name.slice(0, 80)}” in this file is too large`);
    if (total > MAX_TOTAL) throw new PlainError('This file unpacks to more than 4 GB');
    entries.set(name, entry);
  }
  return entries;
}

/** Tells damage to an archive from a disk that cannot be read. */
async function readable<T>(read: () => Promise<T>): Promise<T> {
  try {
    return await read();
  } catch (error) {
    if (!(error instanceof Error) || error instanceof PlainError || 'syscall' in error) throw error;
    const [reason] = error.message.split('. ');
    throw new PlainError(`This file isn’t a valid archive (${reason})`);
  }
}
