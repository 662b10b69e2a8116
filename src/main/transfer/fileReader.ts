import { createReadStream } from 'node:fs';
import { open } from 'node:fs/promises';
import type { Readable } from 'node:stream';
import { RandomAccessReader } from 'yauzl';

const BLOCK = 64 * 1024;
const CHUNK = 1024 * 1024;

/**
 * Gives yauzl the parts of a file that it asks for, without keeping the file open. The directory of an
 * archive is asked for in thousands of small parts, so whole blocks are read.
 */
export class FileReader extends RandomAccessReader {
  private block: Buffer = Buffer.alloc(0);
  private start = 0;

  constructor(private readonly path: string) {
    super();
  }

  override _readStreamForRange(start: number, end: number): Readable {
    return createReadStream(this.path, { start, end: end - 1, highWaterMark: CHUNK });
  }

  override read(
    target: Buffer,
    offset: number,
    length: number,
    position: number,
    done: (error: Error | null) => void,
  ): void {
    this.part(position, length).then((part) => {
      part.copy(target, offset);
      done(null);
    }, done);
  }

  private async part(position: number, length: number): Promise<Buffer> {
    if (position < this.start || position + length > this.start + this.block.length) {
      this.block = await readBlock(this.path, position, Math.max(length, BLOCK));
      this.start = position;
    }
    const part = this.block.subarray(position - this.start, position - this.start + length);
    if (part.length < length) throw new Error('unexpected end of file');
    return part;
  }
}

async function readBlock(path: string, position: number, length: number): Promise<Buffer> {
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, position);
    return buffer.subarray(0, bytesRead);
  } finally {
    await file.close();
  }
}
