// Readings that are derived from those of the OCR engine. They serve only to find sensitive text.
import type { RecognizedLine } from '../types';
import { knownReadings } from './knownReadings';
import type { KnownValue } from './knownValues';
import { isKeyForHost, repairsOf } from './misreadings';
import { lineOf, phrasesOf } from './phrases';
import { wrappedNumbers, wrappedWords } from './wrappedValues';

/** One value as a whole: no path, and nothing with a label before it. */
const LONG_WORD = /^(?:[\w.+-]+@[\w.-]+[a-z]|[\da-f:]+:[\da-f]+|eyJ[\w.-]+\w|[\w+][\w+/-]{15,}={0,2})$/;

export function furtherReadings(
  first: RecognizedLine[],
  second: RecognizedLine[],
  known: readonly KnownValue[] = [],
): RecognizedLine[] {
  return [first, second].flatMap((lines) => {
    const phrases = lines.flatMap(phrasesOf);
    return [
      ...knownReadings(phrases, known),
      ...phrases.flatMap((phrase) => repairsOf(phrase).map((repaired) => lineOf(phrase, repaired))),
      ...wrappedWords(phrases),
      ...wrappedNumbers(phrases),
    ];
  });
}

/**
 * A find that is mostly blurred already gets no blur of its own, so the letters that stand out of that blur would stay
 * readable. Each piece of a long word is therefore read as the whole word.
 */
export function piecesOf({ words }: RecognizedLine): RecognizedLine[] {
  return words
    .filter(({ text }) => LONG_WORD.test(text) && !isKeyForHost(text))
    .flatMap((word) => {
      const count = Math.ceil(word.width / (2 * word.height));
      const width = word.width / count;
      return Array.from({ length: count }, (_, at) => ({
        text: word.text,
        words: [{ ...word, x: word.x + at * width, width }],
      }));
    });
}
