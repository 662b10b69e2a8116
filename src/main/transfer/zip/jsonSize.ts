/**
 * Parsing blocks the core, and takes many times the memory of a text that is made for it. The recognised words of
 * thousands of steps stay below these.
 */
const MOST_RECORDS = 2_000_000;
const MOST_VALUES = 10_000_000;

/** An object with millions of names of its own takes minutes. */
const MOST_NAMES = 100_000;

const QUOTE = 0x22;
const COMMA = 0x2c;
const COLON = 0x3a;
const BRACKET = 0x5b;
const BRACE = 0x7b;

/**
 * Returns a test that takes a JSON text piece by piece: whether it may still be parsed. It also counts inside
 * strings, as some files hold JSON in them.
 */
export function jsonSizeTest(): (piece: Uint8Array) => boolean {
  let records = 0;
  let values = 0;
  /** Hashes of the distinct texts that stand before a colon. No file can foresee which of them are the same. */
  const names = new Set<number>();
  const factor = Math.floor(Math.random() * 2 ** 30) * 2 + 1;
  let name = 0;
  let hash = 0;
  return (piece) => {
    for (let at = 0; at < piece.length; at += 1) {
      const byte = piece[at]!;
      if (byte === QUOTE) {
        name = hash;
        hash = 0;
      } else hash = (Math.imul(hash, factor) + byte) | 0;
      if (byte === COMMA) values += 1;
      else if (byte === COLON) names.add(name);
      else if (byte === BRACKET || byte === BRACE) records += 1;
    }
    return records <= MOST_RECORDS && values <= MOST_VALUES && names.size <= MOST_NAMES;
  };
}
