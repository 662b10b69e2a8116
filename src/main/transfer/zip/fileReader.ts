import { Readable } from 'node:stream';
import { RandomAccessReader } from 'yauzl';
import { filePieces } from './filePieces';

const BLOCK = 64 * 1024;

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
    return Readable.from(filePieces(this.path, end - start, start));
  }

  override read(
    target: Buffer,
    offset: number,
    length: number,
    position: number,
    done: (error: Error | null) => void,
  ): void {
    const part = this.part(position, length);
    if (part) {
      part.copy(target, offset);
      done(null);
      return;
    }
    // Others get their turn with every block.
    setImmediate(() => {
      try {
        this.block = Buffer.concat([...filePieces(this.path, Math.max(length, BLOCK), position)]);
        this.start = position;
      } catch (error) {
        done(error as Error);
        return;
      }
      const part = this.part(position, length);
      part?.copy(target, offset);
      done(part ? null : new Error('unexpected end of file'));
    });
  }

  private part(position: number, length: number): Buffer | null {
    const at = position - this.start;
    return at >= 0 && at + length <= this.block.length ? this.block.subarray(at, at + length) : null;
  }
}
