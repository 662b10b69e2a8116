import { PARTS_PATH, type Parcel } from '../bridge/messages';
import { unpack } from '../bridge/values';

const PIECE = 8 << 20;
const SIDE_BY_SIDE = 4;

/** Fetches what the core keeps ready for a value, into the scope that calls this. */
export async function readParcel(
  { text, parcel, sizes }: Parcel,
  fetched: (parcel: number) => void,
): Promise<unknown> {
  if (parcel === undefined) return unpack({ text: text!, parts: [] });
  const parts = sizes!.map((size) => new Uint8Array(size));
  const pieces = parts.flatMap((part, index) =>
    Array.from({ length: Math.ceil(part.length / PIECE) }, (_, piece) => ({
      part,
      index,
      offset: piece * PIECE,
    })),
  );
  const fetchPieces = async () => {
    for (let next = pieces.shift(); next; next = pieces.shift()) {
      const { part, index, offset } = next;
      const response = await fetch(`${PARTS_PATH}${parcel}/${index}/${offset}`, { cache: 'no-store' });
      part.set(new Uint8Array(await response.arrayBuffer()), offset);
    }
  };
  await Promise.all(Array.from({ length: SIDE_BY_SIDE }, fetchPieces));
  fetched(parcel);
  return unpack(text === null ? { text: new TextDecoder().decode(parts.shift()), parts } : { text, parts });
}

/**
 * The core's answer to a call. Its content stays with the core until somebody waits for it, so an answer that a
 * page asked for is read by the page, and never copied from one scope to the other.
 */
export class Answer extends Promise<unknown> {
  static override get [Symbol.species](): PromiseConstructor {
    return Promise;
  }

  private value: Promise<unknown> | null = null;

  constructor(
    readonly parcel: Promise<Parcel>,
    private readonly read: (parcel: Parcel) => Promise<unknown>,
  ) {
    super(() => {});
  }

  // biome-ignore lint/suspicious/noThenProperty: it is a promise
  override then<A = unknown, B = never>(
    resolved?: ((value: unknown) => A | PromiseLike<A>) | null,
    rejected?: ((reason: unknown) => B | PromiseLike<B>) | null,
  ): Promise<A | B> {
    this.value ??= this.parcel.then(this.read);
    return this.value.then(resolved, rejected);
  }
}
