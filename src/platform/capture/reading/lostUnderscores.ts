// OCR often takes an underscore for a blank, which splits addresses and keys.
import type { RecognizedWord } from '../types';

export type HasInk = (x: number, y: number) => boolean;

/** In word heights. The letters of a word may stand on its lower edge, or hang below as far as an underscore. */
const HIGHEST = 0.7;
const LOWEST = 1.3;
/** In letter widths. An underline is longer. */
const SHORTEST = 0.75;
const LONGEST = 1.7;
/** A letter has ink as near above or below its strokes. */
const CLEAR = 2;

const stepOf = ({ width, text }: RecognizedWord) => width / text.length;

/** Where the underscore between two words begins. The box of either may take it in. */
function underscoreBetween(left: RecognizedWord, right: RecognizedWord, hasInk: HasInk): number | null {
  const step = Math.min(stepOf(left), stepOf(right));
  const edge = left.x + left.width;
  if (!/[a-z\d]$/i.test(left.text) || !/^[a-z\d]/i.test(right.text) || right.x - edge > LONGEST * step)
    return null;
  const height = Math.min(left.height, right.height);
  const top = Math.max(left.y, right.y);
  const isLine = (x: number, y: number) => hasInk(x, y) && !hasInk(x, y - CLEAR) && !hasInk(x, y + CLEAR);
  for (let y = Math.round(top + HIGHEST * height); y <= top + LOWEST * height; y++) {
    for (let x = Math.round(edge - step); x < right.x + step / 2; x++) {
      if (!hasInk(x, y) || hasInk(x - 1, y)) continue;
      let end = x;
      while (isLine(end, y)) end++;
      // The curve below a letter rises at its ends.
      const isFlat = ![x - 1, end].some((beside) => hasInk(beside, y) || hasInk(beside, y - 1));
      if (isFlat && end - x >= SHORTEST * step && end - x <= LONGEST * step) return x;
    }
  }
  return null;
}

/** Joins the words of a line between which the picture shows an underscore. */
export function withUnderscores(words: readonly RecognizedWord[], hasInk: HasInk): RecognizedWord[] {
  const whole: RecognizedWord[] = [];
  for (const word of words) {
    const before = whole.at(-1);
    const underscore = before ? underscoreBetween(before, word, hasInk) : null;
    if (!before || underscore === null) whole.push(word);
    else whole[whole.length - 1] = joined(before, word, underscore);
  }
  return whole;
}

function joined(left: RecognizedWord, right: RecognizedWord, underscore: number): RecognizedWord {
  const y = Math.min(left.y, right.y);
  return {
    text: `${left.text}_${right.text}`,
    ...(left.letters && right.letters && { letters: [...left.letters, underscore, ...right.letters] }),
    x: left.x,
    y,
    width: right.x + right.width - left.x,
    height: Math.max(left.y + left.height, right.y + right.height) - y,
  };
}
