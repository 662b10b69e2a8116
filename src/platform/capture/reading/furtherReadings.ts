// Readings that are derived from those of the OCR engine. They serve to find sensitive text, and text that somebody hides.
import type { RecognizedLine } from '../types';
import { knownReadings } from './knownReadings';
import type { KnownValue } from './knownValues';
import { misreadValues } from './misreadings';
import { lineOf, phrasesOf } from './phrases';
import { shortenedValues } from './shortenedValues';
import { wrappedAddresses, wrappedKeys, wrappedNumbers } from './wrappedValues';

export function furtherReadings(
  first: RecognizedLine[],
  second: RecognizedLine[],
  known: readonly KnownValue[] = [],
): RecognizedLine[] {
  return [first, second].flatMap((lines) => {
    const phrases = lines.flatMap(phrasesOf);
    return [
      ...knownReadings(phrases, known),
      ...phrases.flatMap((phrase) => misreadValues(phrase).map((value) => lineOf(phrase, value))),
      ...shortenedValues(phrases),
      ...wrappedKeys(phrases),
      ...wrappedAddresses(phrases),
      ...wrappedNumbers(phrases),
    ];
  });
}
