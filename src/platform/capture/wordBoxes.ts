import type { RecognizedWord } from './types';

/** A neighbour whose letters are wider than this, by comparison, has the wrong box itself. */
const WIDER_LETTERS = 1.3;
const BLANK = 2;

const stepOf = ({ width, text }: RecognizedWord) => width / text.length;

/** Tesseract's box of a long word often takes in the short word beside it, which would be blurred with it. */
export function withoutOverlaps(words: readonly RecognizedWord[]): RecognizedWord[] {
  return words.map((word, index) => {
    const isSure = (other?: RecognizedWord): other is RecognizedWord =>
      other !== undefined && other.width < word.width / 2 && stepOf(other) <= WIDER_LETTERS * stepOf(word);
    const [before, after] = [words[index - 1], words[index + 1]];
    const left = isSure(before) ? Math.max(word.x, before.x + before.width) : word.x;
    const right = Math.min(word.x + word.width, isSure(after) ? after.x - BLANK : Infinity);
    return right - left > word.width / 2 ? { ...word, x: left, width: right - left } : word;
  });
}
