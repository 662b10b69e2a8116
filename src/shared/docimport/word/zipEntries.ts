// Reads a ZIP archive in memory. Unlike fflate's reader, inflating can be stopped at a size that is really reached.

export interface ZipEntry {
  name: string;
  /** What the directory claims. */
  declaredSize: number;
  method: number;
  packed: Uint8Array;
}

const END_OF_DIRECTORY = 0x06054b50;
const ZIP64_LOCATOR = 0x07064b50;
const DIRECTORY_ENTRY = 0x02014b50;
const ZIP64_FIELD = 1;
const SEE_ZIP64 = 0xffffffff;
const STORED = 0;
const DEFLATED = 8;
/** The engine inflates each slice whole, to at most about a thousand times its size. */
const SLICE = 32 * 1024;

/** Throws when the bytes are not an archive. */
export function zipEntries(bytes: Uint8Array, wanted: (name: string) => boolean): ZipEntry[] {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  const u16 = (at: number) => view.getUint16(at, true);
  const u32 = (at: number) => view.getUint32(at, true);
  const u64 = (at: number) => Number(view.getBigUint64(at, true));

  let end = bytes.length - 22;
  while (u32(end) !== END_OF_DIRECTORY) {
    end -= 1;
    if (bytes.length - end > 22 + 0xffff) throw new Error('No ZIP directory');
  }
  let at = end >= 20 && u32(end - 20) === ZIP64_LOCATOR ? u64(u64(end - 12) + 48) : u32(end + 16);

  const decoder = new TextDecoder();
  const entries: ZipEntry[] = [];
  while (u32(at) === DIRECTORY_ENTRY) {
    const extra = at + 46 + u16(at + 28);
    const extraEnd = extra + u16(at + 30);
    const name = decoder.decode(bytes.subarray(at + 46, extra));
    if (wanted(name)) {
      let field = extra;
      while (field < extraEnd && u16(field) !== ZIP64_FIELD) field += 4 + u16(field + 2);
      let widened = 0;
      const wide = (value: number) =>
        value === SEE_ZIP64 && field < extraEnd ? u64(field + 4 + 8 * widened++) : value;
      const declaredSize = wide(u32(at + 24));
      const packedSize = wide(u32(at + 20));
      const header = wide(u32(at + 42));
      const data = header + 30 + u16(header + 26) + u16(header + 28);
      if (data + packedSize > bytes.length) throw new Error('Truncated ZIP entry');
      entries.push({
        name,
        declaredSize,
        method: u16(at + 10),
        packed: bytes.subarray(data, data + packedSize),
      });
    }
    at = extraEnd + u16(at + 32);
  }
  return entries;
}

/** Null as soon as the entry turns out to be larger than `limit`. */
export async function unpackEntry({ method, packed }: ZipEntry, limit: number): Promise<Uint8Array | null> {
  if (method === STORED) return packed.length > limit ? null : new Uint8Array(packed);
  if (method !== DEFLATED) throw new Error('Unknown ZIP compression');
  let fed = 0;
  const reader = new ReadableStream<BufferSource>({
    pull(stream) {
      stream.enqueue(packed.subarray(fed, fed + SLICE) as Uint8Array<ArrayBuffer>);
      fed += SLICE;
      if (fed >= packed.length) stream.close();
    },
  })
    .pipeThrough(new DecompressionStream('deflate-raw'))
    .getReader();
  const pieces: Uint8Array[] = [];
  let size = 0;
  for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
    size += piece.value.length;
    if (size > limit) return reader.cancel().then(() => null);
    pieces.push(piece.value);
  }
  const whole = new Uint8Array(size);
  let filled = 0;
  for (const piece of pieces) {
    whole.set(piece, filled);
    filled += piece.length;
  }
  return whole;
}
