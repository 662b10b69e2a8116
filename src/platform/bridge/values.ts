/**
 * How values cross between core and page: JSON, with marks for what JSON cannot say, and the contents of byte
 * arrays beside it. Both sides run this code.
 */

interface Packed {
  text: string;
  /** The contents of the value's byte arrays, in the order of their marks. */
  parts: Uint8Array[];
}

const MARK = '$';

type Mark =
  | { [MARK]: 'undefined' }
  /** JSON makes null of a broken date's time. */
  | { [MARK]: 'date'; at: number | null }
  | { [MARK]: 'number'; as: string }
  | { [MARK]: 'bytes'; kind: string; part: number }
  /** A record of the caller that itself has the key of the marks. */
  | { [MARK]: 'record'; entries: [string, unknown][] };

const byteArrays = {
  ArrayBuffer,
  DataView,
  Int8Array,
  Uint8Array,
  Uint8ClampedArray,
  Int16Array,
  Uint16Array,
  Int32Array,
  Uint32Array,
  Float32Array,
  Float64Array,
  BigInt64Array,
  BigUint64Array,
} as const;

export function pack(value: unknown): Packed {
  const parts: Uint8Array[] = [];
  return { text: JSON.stringify(marked(value, parts)), parts };
}

export function unpack({ text, parts }: { text: string; parts: Uint8Array[] }): unknown {
  const value = JSON.parse(text);
  return text.includes(`"${MARK}"`) ? unmarked(value, parts) : value;
}

/** Answers the value itself when there is nothing to mark in it, so most values are not copied. */
function marked(value: unknown, parts: Uint8Array[]): unknown {
  switch (typeof value) {
    case 'string':
    case 'boolean':
      return value;
    case 'undefined':
      return { [MARK]: 'undefined' } satisfies Mark;
    case 'number':
      if (Number.isFinite(value)) return value;
      return { [MARK]: 'number', as: String(value) } satisfies Mark;
    case 'object':
      break;
    default:
      throw new TypeError(`A ${typeof value} cannot cross the bridge`);
  }
  if (value === null) return null;
  if (Array.isArray(value)) return markedList(value, parts);
  if (value instanceof Date) return { [MARK]: 'date', at: value.getTime() } satisfies Mark;
  const isBuffer = value instanceof ArrayBuffer;
  if (isBuffer || ArrayBuffer.isView(value)) {
    const bytes = isBuffer
      ? new Uint8Array(value)
      : new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
    return { [MARK]: 'bytes', kind: kindOf(value), part: parts.push(bytes) - 1 } satisfies Mark;
  }
  return markedRecord(value as Record<string, unknown>, parts);
}

function markedList(list: unknown[], parts: Uint8Array[]): unknown[] {
  let copy: unknown[] | null = null;
  for (let index = 0; index < list.length; index++) {
    const item = marked(list[index], parts);
    if (item !== list[index]) {
      copy ??= [...list];
      copy[index] = item;
    }
  }
  return copy ?? list;
}

function markedRecord(record: Record<string, unknown>, parts: Uint8Array[]): unknown {
  let copy: Record<string, unknown> | null = null;
  for (const key of Object.keys(record)) {
    const item = marked(record[key], parts);
    if (item !== record[key]) {
      copy ??= { ...record };
      copy[key] = item;
    }
  }
  const result = copy ?? record;
  return Object.hasOwn(result, MARK)
    ? ({ [MARK]: 'record', entries: Object.entries(result) } satisfies Mark)
    : result;
}

function unmarked(value: unknown, parts: Uint8Array[]): unknown {
  if (value === null || typeof value !== 'object') return value;
  if (Array.isArray(value)) {
    for (let index = 0; index < value.length; index++) value[index] = unmarked(value[index], parts);
    return value;
  }
  if (Object.hasOwn(value, MARK)) return meaning(value as Mark, parts);
  const record = value as Record<string, unknown>;
  for (const key of Object.keys(record)) record[key] = unmarked(record[key], parts);
  return record;
}

function meaning(mark: Mark, parts: Uint8Array[]): unknown {
  switch (mark[MARK]) {
    case 'undefined':
      return undefined;
    case 'date':
      return new Date(mark.at ?? Number.NaN);
    case 'number':
      return Number(mark.as);
    case 'record':
      return Object.fromEntries(mark.entries.map(([key, item]) => [key, unmarked(item, parts)]));
    case 'bytes': {
      const bytes = parts[mark.part]!;
      if (mark.kind === 'Uint8Array') return bytes;
      const buffer = bytes.buffer.slice(bytes.byteOffset, bytes.byteOffset + bytes.byteLength) as ArrayBuffer;
      if (mark.kind === 'ArrayBuffer') return buffer;
      const type = byteArrays[mark.kind as keyof typeof byteArrays] as new (from: ArrayBuffer) => unknown;
      return new type(buffer);
    }
  }
}

/** Subclasses of the runtime, like Node's own buffers, arrive as the plain kind. */
function kindOf(value: object): string {
  const known = Object.entries(byteArrays).find(([, type]) => value instanceof type);
  return known![0];
}
