import { open } from 'node:fs/promises';
import { isDocumentFile, NOT_A_DOCUMENT } from '@shared/docimport/documentFiles';
import { PlainError } from '../errors';

const MAX_DOCUMENT_BYTES = 2 * 1024 * 1024 * 1024;
/** One read takes less than 2 GB. */
const PIECE = 64 * 1024 * 1024;

/** All bytes of a file that a guide can be made from. */
export async function readDocument(path: string): Promise<Uint8Array> {
  if (!isDocumentFile(path)) throw new PlainError(NOT_A_DOCUMENT);
  const file = await open(path);
  try {
    const { size } = await file.stat();
    if (size > MAX_DOCUMENT_BYTES) throw new PlainError('This file is too big to import (over 2 GB)');
    const bytes = Buffer.allocUnsafe(size);
    let filled = 0;
    while (filled < size) {
      const { bytesRead } = await file.read(bytes, filled, Math.min(PIECE, size - filled), filled);
      if (bytesRead === 0) break;
      filled += bytesRead;
    }
    return bytes.subarray(0, filled);
  } finally {
    await file.close();
  }
}
