/** Reads the tables of a font by their offsets. */
class FontReader {
  private readonly view: DataView;

  constructor(font: Uint8Array) {
    this.view = new DataView(font.buffer, font.byteOffset, font.byteLength);
  }

  short(at: number): number {
    return this.view.getUint16(at);
  }

  long(at: number): number {
    return this.view.getUint32(at);
  }

  /** The numbers that follow their count. */
  list(at: number, count = this.short(at)): number[] {
    return Array.from({ length: count }, (_, index) => this.short(at + 2 + 2 * index));
  }

  /** Tables that are listed by their distance from `start`. */
  tables(start: number, listAt = start): number[] {
    return this.list(listAt).map((offset) => start + offset);
  }
}

interface Ligature {
  glyph: number;
  parts: number[];
}

const LIGATURES = 4;
const EXTENSION = 7;
const GSUB = 0x47535542;

function coveredGlyphs(font: FontReader, at: number): number[] {
  if (font.short(at) === 1) return font.list(at + 2);
  const ranges = Array.from({ length: font.short(at + 2) }, (_, index) => at + 4 + 6 * index);
  return ranges.flatMap((range) => {
    const first = font.short(range);
    return Array.from({ length: font.short(range + 2) - first + 1 }, (_, index) => first + index);
  });
}

/** From the glyph substitution table. */
function ligaturesOf(font: FontReader): Ligature[] {
  const entries = Array.from({ length: font.short(4) }, (_, index) => 12 + 16 * index);
  const entry = entries.find((at) => font.long(at) === GSUB);
  if (!entry) return [];
  const substitutions = font.long(entry + 8);
  const lookups = font.tables(substitutions + font.short(substitutions + 8));
  const subtables = lookups.flatMap((lookup) =>
    font.tables(lookup, lookup + 4).map((at) => {
      const type = font.short(lookup);
      return type === EXTENSION ? { type: font.short(at + 2), at: at + font.long(at + 4) } : { type, at };
    }),
  );
  return subtables
    .filter(({ type }) => type === LIGATURES)
    .flatMap(({ at }) => {
      const firsts = coveredGlyphs(font, at + font.short(at + 2));
      return font.tables(at, at + 4).flatMap((set, index) =>
        font.tables(set).map((ligature) => ({
          glyph: font.short(ligature),
          parts: [firsts[index]!, ...font.list(ligature + 2, font.short(ligature + 2) - 1)],
        })),
      );
    });
}

/** The characters that a ToUnicode map names, by glyph. */
function namedGlyphs(toUnicode: string): Map<number, string> {
  const sections = toUnicode.match(/beginbfchar.*?endbfchar/gs) ?? [];
  const pairs = sections.flatMap((section) => [...section.matchAll(/<(\w{4})>\s*<(\w{4})>/g)]);
  return new Map(
    pairs.map(([, glyph, code]) => [
      Number.parseInt(glyph!, 16),
      String.fromCharCode(Number.parseInt(code!, 16)),
    ]),
  );
}

/**
 * The letters of ligatures without a name in the ToUnicode map. In their place, readers give the character whose
 * code is the glyph's number: "secƟon".
 */
export function unnamedLigatures(font: Uint8Array, toUnicode: string): Map<string, string> {
  const named = namedGlyphs(toUnicode);
  const characters = new Set(named.values());
  const found = new Map<string, string>();
  for (const { glyph, parts } of ligaturesOf(new FontReader(font))) {
    const letters = parts.map((part) => named.get(part));
    const character = String.fromCharCode(glyph);
    if (!named.has(glyph) && !characters.has(character) && letters.every(Boolean))
      found.set(character, letters.join(''));
  }
  return found;
}
