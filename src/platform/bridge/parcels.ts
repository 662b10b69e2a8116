import { LONG_TEXT, type Parcel } from './messages';
import { pack } from './values';

const PIECE = 8 << 20;

const parcels = new Map<number, { owner: object; parts: Uint8Array[] }>();
let lastParcel = 0;

/** Makes a value ready for a page. Its byte arrays wait here until the page has fetched them. */
export function wrapForPage(owner: object, value: unknown): Parcel {
  const { text, parts } = pack(value);
  if (parts.length === 0 && text.length < LONG_TEXT) return { text };
  const long = text.length >= LONG_TEXT;
  if (long) parts.unshift(Buffer.from(text));
  const parcel = ++lastParcel;
  parcels.set(parcel, { owner, parts });
  return { text: long ? null : text, parcel, sizes: parts.map((part) => part.byteLength) };
}

/** `address` is parcel, part and offset, divided by slashes. */
export function readParcel(address: string): Uint8Array | null {
  const [parcel, part, offset] = address.split('/').map(Number);
  return parcels.get(parcel!)?.parts[part!]?.subarray(offset, offset! + PIECE) ?? null;
}

export function dropParcel(parcel: number): void {
  parcels.delete(parcel);
}

/** The page that was to fetch them is gone. */
export function dropParcelsOf(owner: object): void {
  for (const [parcel, { owner: its }] of parcels) if (its === owner) parcels.delete(parcel);
}
