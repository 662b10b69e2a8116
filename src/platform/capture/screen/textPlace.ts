// Finds a part of a line of text, for programs that tell only the place of the whole line.
import type { PhysicalRect } from '../../types';

/** Without help from the picture, the estimate may be off by this share of the line, and by a letter. */
const ERROR = 0.03;
/** Inside a word whose ends are known, by this share of the way to the nearer end. */
const ERROR_IN_WORD = 0.1;
/** The mean cost of a word above which the ink is not this text. */
const WORST_FIT = 3;
const MOST_WORDS = 80;

/** Widths in a usual sans-serif font, in digits. */
const LETTER_WIDTHS: readonly [letters: RegExp, width: number][] = [
  [/[ijl'|]/, 0.44],
  [/[Ift.,:;!/\\ [\]]/, 0.53],
  [/[r()"*{}-]/, 0.63],
  [/[ckszxyvJ]/, 0.9],
  [/[mwM%]/, 1.47],
  [/[W@—]/, 1.72],
  [/[A-Z&]/, 1.2],
];

type Font = (text: string) => number;

const proportional: Font = (text) =>
  [...text].reduce((sum, char) => sum + (LETTER_WIDTHS.find(([set]) => set.test(char))?.[1] ?? 1), 0);
const monospaced: Font = (text) => text.length;

/** A run of characters, or of pixel columns; `end` is exclusive. */
export interface Run {
  start: number;
  end: number;
}

/** Where a part of the text stands. `ink` are the line's inked columns, counted from its left edge. */
export function placeInLine(line: PhysicalRect, text: string, part: Run, ink: readonly Run[]): PhysicalRect {
  const { start, end } = placeByInk(line.width, text, part, ink) ?? byEstimate(line.width, text, part);
  const left = Math.max(0, Math.floor(start));
  return { ...line, x: line.x + left, width: Math.min(line.width, Math.ceil(end)) - left };
}

function byEstimate(width: number, text: string, { start, end }: Run): Run {
  const unit = width / proportional(text);
  const margin = unit + width * ERROR;
  return {
    start: proportional(text.slice(0, start)) * unit - margin,
    end: proportional(text.slice(0, end)) * unit + margin,
  };
}

/** Null when the ink does not look like this text. `width` is that of the whole text. */
export function placeByInk(width: number, text: string, part: Run, ink: readonly Run[]): Run | null {
  const words = Array.from(text.matchAll(/\S+/g), ({ 0: word, index }) => ({
    start: index,
    end: index + word.length,
  }));
  if (words.length > Math.min(MOST_WORDS, ink.length)) return null;
  const [fit] = [proportional, monospaced]
    .map((font) => ({
      font,
      ...fitWords(words, ink, (run) => font(text.slice(run.start, run.end)), width / font(text)),
    }))
    .sort((one, other) => one.cost - other.cost);
  if (!fit || !(fit.cost <= WORST_FIT * words.length)) return null;
  const edge = (at: number, index: number, outwards: -1 | 1) => {
    const [word, place] = [words[index]!, fit.places[index]!];
    const unit = (place.end - place.start) / fit.font(text.slice(word.start, word.end));
    const [before, after] = [fit.font(text.slice(word.start, at)), fit.font(text.slice(at, word.end))];
    return place.start + (before + outwards * ERROR_IN_WORD * Math.min(before, after)) * unit;
  };
  const first = words.findIndex(({ end }) => end > part.start);
  const last = words.findLastIndex(({ start }) => start < part.end);
  return first < 0 || last < first
    ? null
    : { start: edge(part.start, first, -1), end: edge(part.end, last, 1) };
}

/** Shares the runs of ink out among the words, so that each is about as wide as its letters and ends at a blank. */
function fitWords(words: readonly Run[], ink: readonly Run[], widthOf: (run: Run) => number, unit: number) {
  type Fit = { cost: number; places: Run[] };
  const gapAfter = (index: number) => (ink[index + 1]?.start ?? Infinity) - ink[index]!.end;
  /** The best fit of the words so far, by the number of runs that they take. */
  let fits = new Map<number, Fit>([[0, { cost: 0, places: [] }]]);
  for (const word of words) {
    const expected = widthOf(word) * unit;
    const blank = widthOf({ start: word.end, end: word.end + 1 }) * unit;
    const slack = 0.4 * unit + 0.07 * expected;
    const next = new Map<number, Fit>();
    for (const [from, before] of fits) {
      for (let to = from; to < ink.length; to++) {
        const place = { start: ink[from]!.start, end: ink[to]!.end };
        const miss = (place.end - place.start + 0.15 * unit - expected) / slack;
        if (miss > 4) break;
        if (miss < -4) continue;
        const narrowness = blank > 0 ? Math.max(0, 1 - gapAfter(to) / (1.1 * blank)) : 0;
        const cost = before.cost + miss ** 2 + 20 * narrowness ** 2;
        if (cost < (next.get(to + 1)?.cost ?? Infinity))
          next.set(to + 1, { cost, places: [...before.places, place] });
      }
    }
    fits = next;
  }
  return fits.get(ink.length) ?? { cost: Infinity, places: [] };
}
