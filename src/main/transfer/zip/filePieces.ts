import { closeSync, openSync, readSync } from 'node:fs';

const PIECE = 1024 * 1024;

/**
 * The bytes of a file in pieces of up to 1 MB, none longer than asked for. Each is read without waiting: with
 * thousands of small files, the waiting would take far longer than the reading.
 */
export function* filePieces(path: string, length: number, start = 0): Generator<Buffer> {
  const file = openSync(path, 'r');
  try {
    for (let done = 0; done < length; ) {
      const piece = Buffer.allocUnsafe(Math.min(PIECE, length - done));
      const read = readSync(file, piece, 0, piece.length, start + done);
      if (read === 0) return;
      done += read;
      yield piece.subarray(0, read);
    }
  } finally {
    closeSync(file);
  }
}
