// Reads the box structure of a fragmented MP4 file (ISO/IEC 14496-12), without its media data.
import { closeSync, fstatSync, openSync, readSync } from 'node:fs';

const HEADER = 8;
const LARGE_HEADER = 16;
/** Far above any `moov` or `moof` of a recording; a damaged size must not fill the memory. */
const LARGEST_METADATA = 1 << 20;

/** A `moof` box with the `mdat` behind it. */
export interface Fragment {
  start: number;
  end: number;
  /** The content of its `moof`. */
  moof: Buffer;
}

export interface FragmentedFile {
  /** The content of its `moov`. */
  moov: Buffer;
  /** The whole ones, at least one. */
  fragments: Fragment[];
  /** The file ends inside a box, or with a `moof` that has no data. */
  torn: boolean;
}

/** Null for a file that is no fragmented MP4 or has no whole fragment. */
export function readFragments(path: string): FragmentedFile | null {
  const file = openSync(path, 'r');
  const read = (position: number, length: number) => {
    const bytes = Buffer.alloc(length);
    readSync(file, bytes, 0, length, position);
    return bytes;
  };
  try {
    const { size } = fstatSync(file);
    const fragments: Fragment[] = [];
    let moov: Buffer | null = null;
    let open: Omit<Fragment, 'end'> | null = null;
    let start = 0;
    while (start < size) {
      const header = read(start, LARGE_HEADER);
      const type = header.toString('latin1', 4, HEADER);
      const length =
        header.readUInt32BE() === 1 ? Number(header.readBigUInt64BE(HEADER)) : header.readUInt32BE();
      if (length < HEADER || start + length > size) break;
      if (type === 'moov' || type === 'moof') {
        if (length > LARGEST_METADATA) return null;
        const content = read(start + HEADER, length - HEADER);
        if (type === 'moov') moov = content;
        else open = { start, moof: content };
      }
      start += length;
      if (type === 'mdat' && open) {
        fragments.push({ ...open, end: start });
        open = null;
      }
    }
    return moov && fragments.length > 0 ? { moov, fragments, torn: start < size || open !== null } : null;
  } finally {
    closeSync(file);
  }
}

/** The contents of the boxes that this path of types leads to. */
export function boxesIn(content: Buffer, type: string, ...deeper: string[]): Buffer[] {
  const found: Buffer[] = [];
  for (let at = 0; at + HEADER <= content.length; ) {
    const length = content.readUInt32BE(at);
    if (length < HEADER) break;
    if (content.toString('latin1', at + 4, at + HEADER) === type)
      found.push(content.subarray(at + HEADER, at + length));
    at += length;
  }
  const [next, ...rest] = deeper;
  return next ? found.flatMap((box) => boxesIn(box, next, ...rest)) : found;
}
