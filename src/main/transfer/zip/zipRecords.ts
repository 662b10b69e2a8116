/** The records between the contents of a ZIP archive. What 32 bits cannot tell takes the format's 64-bit form. */

export interface ZipEntry {
  name: string;
  packed: boolean;
  time: Date;
  /** Where its local header begins. */
  start: number;
  /** Whether its sizes may need 64 bits. That has to be known before they are. */
  large: boolean;
  crc: number;
  size: number;
  packedSize: number;
}

const MOST_16 = 0xffff;
export const MOST_32 = 0xffff_ffff;
const VERSION = 20;
const VERSION_64 = 45;
const UTF8_NAME = 1 << 11;
const EXTRA_64 = 1;

/** Comes before the content. Its length does not depend on sizes and checksum. */
export function localHeader(entry: ZipEntry): Buffer {
  const { large, size, packedSize } = entry;
  const name = Buffer.from(entry.name);
  return Buffer.concat([
    fields([0x04034b50, 4], [large ? VERSION_64 : VERSION, 2]),
    common(entry, large),
    fields([name.length, 2], [large ? 20 : 0, 2]),
    name,
    large ? fields([EXTRA_64, 2], [16, 2], [size, 8], [packedSize, 8]) : fields(),
  ]);
}

/** Tells of the entry in the directory at the end of the archive. */
export function directoryRecord(entry: ZipEntry): Buffer {
  const { size, packedSize, start } = entry;
  const large = entry.large || start >= MOST_32;
  const version = large ? VERSION_64 : VERSION;
  const name = Buffer.from(entry.name);
  return Buffer.concat([
    fields([0x02014b50, 4], [version, 2], [version, 2]),
    common(entry, large),
    // No comment, on the only disk, without attributes.
    fields(
      [name.length, 2],
      [large ? 28 : 0, 2],
      [0, 2],
      [0, 2],
      [0, 2],
      [0, 4],
      [large ? MOST_32 : start, 4],
    ),
    name,
    large ? fields([EXTRA_64, 2], [24, 2], [size, 8], [packedSize, 8], [start, 8]) : fields(),
  ]);
}

function common({ packed, time, crc, size, packedSize }: ZipEntry, large: boolean): Buffer {
  return fields(
    [UTF8_NAME, 2],
    [packed ? 8 : 0, 2],
    [dosTime(time), 4],
    [crc, 4],
    [large ? MOST_32 : packedSize, 4],
    [large ? MOST_32 : size, 4],
  );
}

/** Ends an archive whose directory of `count` records takes `size` bytes from `start` on. */
export function archiveEnd(count: number, size: number, start: number): Buffer {
  const end = fields(
    [0x06054b50, 4],
    [0, 4],
    [Math.min(count, MOST_16), 2],
    [Math.min(count, MOST_16), 2],
    [Math.min(size, MOST_32), 4],
    [Math.min(start, MOST_32), 4],
    [0, 2],
  );
  if (count < MOST_16 && size < MOST_32 && start < MOST_32) return end;
  return Buffer.concat([
    fields([0x06064b50, 4], [44, 8], [VERSION_64, 2], [VERSION_64, 2], [0, 8]),
    fields([count, 8], [count, 8], [size, 8], [start, 8]),
    // Where the record above begins.
    fields([0x07064b50, 4], [0, 4], [start + size, 8], [1, 4]),
    end,
  ]);
}

function dosTime(time: Date): number {
  const day = ((time.getFullYear() - 1980) << 9) | ((time.getMonth() + 1) << 5) | time.getDate();
  return day * 0x10000 + ((time.getHours() << 11) | (time.getMinutes() << 5) | (time.getSeconds() >> 1));
}

/** Numbers as little-endian bytes, each with its length. */
function fields(...values: [value: number, length: 2 | 4 | 8][]): Buffer {
  const bytes = Buffer.alloc(values.reduce((sum, [, length]) => sum + length, 0));
  let at = 0;
  for (const [value, length] of values) {
    if (length === 8) bytes.writeBigUInt64LE(BigInt(value), at);
    else bytes.writeUIntLE(value, at, length);
    at += length;
  }
  return bytes;
}
