import { stat, writeFile } from 'node:fs/promises';
import { pipeline } from 'node:stream';
import { crc32, createInflateRaw } from 'node:zlib';
import {
  type Entry,
  fromRandomAccessReaderPromise,
  getFileNameLowLevel,
  validateFileName,
  type ZipFile,
} from 'yauzl';
import { PlainError } from '../../errors';
import { FileReader } from './fileReader';
import { jsonSizeTest } from './jsonSize';

export const MAX_ENTRIES = 50_000;
export const MAX_ENTRY = 512 * 1024 * 1024;
export const MAX_TOTAL = 4 * 1024 * 1024 * 1024;
const MAX_NAME = 400;
/** With the pieces that are the standard, a large library takes four times as long. */
const UNPACKED_PIECE = 256 * 1024;

/** The archive holds other bytes than were packed. */
export class DamagedError extends PlainError {}

/** Gives null for content that is damaged. Any other failure passes: the drive may only be gone for now. */
export async function unlessDamaged<T>(read: Promise<T>, onDamage = () => {}): Promise<T | null> {
  try {
    return await read;
  } catch (error) {
    if (!(error instanceof DamagedError)) throw error;
    onDamage();
    return null;
  }
}

/** What the entries that are wanted may come to, in number and in unpacked bytes. */
interface ArchiveLimits {
  entries: number;
  entry: number;
  total: number;
}

const STRICT: ArchiveLimits = { entries: MAX_ENTRIES, entry: MAX_ENTRY, total: MAX_TOTAL };

/** The most bytes that an entry may unpack to; null leaves the entry out. */
type EntryLimit = (name: string) => number | null;

/**
 * A ZIP archive on disk that may come from anywhere. Its directory is read and held against the limits at
 * once, its content entry by entry when it is asked for.
 */
export class Archive {
  private constructor(
    private readonly zip: ZipFile,
    private readonly entries: ReadonlyMap<string, Entry>,
  ) {}

  static open(path: string, limitOf: EntryLimit, limits = STRICT): Promise<Archive> {
    return readable(async () => {
      const { size } = await stat(path);
      // Decoding names itself, yauzl would refuse the whole archive for one that leads outside.
      const zip = await fromRandomAccessReaderPromise(new FileReader(path), size, {
        autoClose: false,
        decodeStrings: false,
      });
      return new Archive(zip, await wantedEntries(zip, limitOf, limits));
    });
  }

  get names(): string[] {
    return [...this.entries.keys()];
  }

  has(name: string): boolean {
    return this.entries.has(name);
  }

  /** The content of an entry; null when there is none of this name, or `accepts` refuses a piece of it. */
  async read(name: string, accepts: (piece: Buffer) => boolean = () => true): Promise<Buffer | null> {
    const entry = this.entries.get(name);
    if (!entry) return null;
    return readable(async () => {
      const pieces: Buffer[] = [];
      for await (const piece of this.content(entry)) {
        if (!accepts(piece)) return null;
        pieces.push(piece);
      }
      return Buffer.concat(pieces);
    });
  }

  /** Unpacks an entry that is there into a file, whatever its size. */
  async unpack(name: string, path: string): Promise<void> {
    await readable(() => writeFile(path, this.content(this.entries.get(name)!), { flush: true }));
  }

  /** Never much more than the declared size. Whether it is whole shows at its end. */
  private async *content(entry: Entry): AsyncGenerator<Buffer> {
    if (entry.isEncrypted()) throw new Error(`${entry.fileName} is encrypted`);
    if (!entry.canDecodeFileData())
      throw new Error(`${entry.fileName} is packed by a method that Dovra can’t unpack`);
    const stored = await this.zip.openReadStreamPromise(entry, { decodeFileData: false });
    const unpacked = entry.isCompressed()
      ? pipeline(stored, createInflateRaw({ chunkSize: UNPACKED_PIECE }), () => {})
      : stored;
    let crc = 0;
    let size = 0;
    for await (const piece of unpacked) {
      size += piece.length;
      if (size > entry.uncompressedSize) throw new Error(`${entry.fileName} has too many bytes`);
      crc = crc32(piece, crc);
      yield piece;
    }
    if (crc !== entry.crc32) throw new Error(`${entry.fileName} is damaged`);
  }

  /** Null when the entry is missing, holds no JSON, or more than can be parsed. */
  async json(name: string): Promise<unknown> {
    const bytes = await this.read(name, jsonSizeTest());
    try {
      // Some editors begin a text with a byte order mark.
      return bytes && JSON.parse(bytes.toString().replace(/^\uFEFF/, ''));
    } catch {
      return null;
    }
  }
}

async function wantedEntries(
  zip: ZipFile,
  limitOf: EntryLimit,
  limits: ArchiveLimits,
): Promise<Map<string, Entry>> {
  const entries = new Map<string, Entry>();
  let count = 0;
  let total = 0;
  for await (const entry of zip.eachEntry()) {
    const { generalPurposeBitFlag, fileNameRaw, extraFields, uncompressedSize: size } = entry;
    const name = getFileNameLowLevel(generalPurposeBitFlag, fileNameRaw, extraFields, false);
    const limit = name.length > MAX_NAME || validateFileName(name) !== null ? null : limitOf(name);
    if (limit === null) continue;
    count += 1;
    total += size;
    if (count > limits.entries) throw new PlainError('This file has too many parts to be a guide or backup');
    if (size > Math.min(limit, limits.entry))
      throw new PlainError(`“${name.slice(0, 80)}” in this file is too large`);
    if (total > limits.total)
      throw new PlainError(`This file unpacks to more than ${Math.floor(limits.total / 2 ** 30)} GB`);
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
    throw new DamagedError(`This file isn’t a valid archive (${reason})`);
  }
}
