import { statSync, writeFileSync, writeSync } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import { setImmediate } from 'node:timers/promises';
import { crc32, createDeflateRaw } from 'node:zlib';
import { replaceWhole } from '../../export/files';
import { filePieces } from './filePieces';
import { archiveEnd, directoryRecord, localHeader, MOST_32, type ZipEntry } from './zipRecords';

/** Packing these again would take time and win nothing. */
const PACKED = /\.(?:png|jpe?g|webp|gif|mp4|zip)$/i;
/** How much may wait for the disk. Whoever saves something meanwhile waits for all of it. */
const MOST_UNSAVED = 32 * 1024 * 1024;

/** What an entry holds: bytes, or the path of a file that is copied in. */
type ArchiveContent = Buffer | string;

/** Writes a ZIP archive of any size piece by piece; the file appears at its path once it is whole. */
export function writeArchive(
  path: string,
  entries: Iterable<readonly [name: string, content: ArchiveContent]>,
  mode?: number,
): Promise<void> {
  return replaceWhole(path, async (beside) => {
    const file = await open(beside, 'wx', mode);
    try {
      const archive = new ArchiveWriter(file);
      for (const [name, content] of entries) {
        await archive.add(name, content);
        await setImmediate();
      }
      await archive.end();
    } finally {
      await file.close();
    }
  });
}

/**
 * Reads and writes without waiting in between: a large library has a hundred thousand pictures, and with a
 * stream for each of them, as the packages for this use, they take minutes instead of seconds.
 */
class ArchiveWriter {
  private length = 0;
  private saved = 0;
  private readonly entries: ZipEntry[] = [];
  private readonly time = new Date();

  constructor(private readonly file: FileHandle) {}

  async add(name: string, content: ArchiveContent): Promise<void> {
    const size = typeof content === 'string' ? statSync(content).size : content.length;
    const entry: ZipEntry = {
      name,
      packed: !PACKED.test(name),
      time: this.time,
      start: this.length,
      // Packing can also add a little.
      large: size > 0.99 * MOST_32,
      crc: 0,
      size: 0,
      packedSize: 0,
    };
    await this.write(localHeader(entry));
    const start = this.length;
    const pieces = measured(typeof content === 'string' ? filePieces(content, size) : [content], entry);
    if (entry.packed)
      await pipeline(pieces, createDeflateRaw(), async (packed: AsyncIterable<Buffer>) => {
        for await (const piece of packed) await this.write(piece);
      });
    else for (const piece of pieces) await this.write(piece);
    entry.packedSize = this.length - start;
    // Checksum and sizes are known only now.
    const header = localHeader(entry);
    writeSync(this.file.fd, header, 0, header.length, entry.start);
    this.entries.push(entry);
  }

  async end(): Promise<void> {
    const start = this.length;
    for (const entry of this.entries) await this.write(directoryRecord(entry));
    await this.write(archiveEnd(this.entries.length, this.length - start, start));
    await this.file.sync();
  }

  private async write(bytes: Buffer): Promise<void> {
    writeFileSync(this.file.fd, bytes);
    this.length += bytes.length;
    if (this.length - this.saved < MOST_UNSAVED) return;
    this.saved = this.length;
    await this.file.datasync();
  }
}

/** Notes checksum and size while the content passes. */
function* measured(pieces: Iterable<Buffer>, entry: ZipEntry): Generator<Buffer> {
  for (const piece of pieces) {
    entry.crc = crc32(piece, entry.crc);
    entry.size += piece.length;
    yield piece;
  }
}
