// A cell that is too narrow for a value ends it with an ellipsis. Once the list has changed, its program no longer tells the
// rest.
import type { RecognizedLine } from '../types';
import { repairsOf } from './misreadings';
import { lineOf, type Phrase } from './phrases';

/** Of an address. What is cut off earlier gives nothing away. */
const SHORTEST = 12;
/** After the letters of a country, the digits are those of a bank account. */
const CARD_NUMBER = /(?<![\w+]|[A-Z]{2}\d[\d ]*)[2-6](?: ?\d){11,}$/;

/** Each is read as a whole value of its kind. */
export const shortenedValues = (phrases: readonly Phrase[]): RecognizedLine[] =>
  phrases.flatMap((phrase) =>
    Array.from(phrase.text.matchAll(/ ?(?:…|\.{2,})/g)).flatMap(({ index: end }) => {
      const shown = phrase.text.slice(0, end);
      const addresses = repairsOf({ text: `${shown}.xx`, splits: [end] }).filter(
        (one) => one.end > end && end - one.start >= SHORTEST && one.text.includes('@'),
      );
      const card = CARD_NUMBER.exec(shown);
      const found = card ? [...addresses, { start: card.index, text: '4111 1111 1111 1111' }] : addresses;
      return found.map(({ start, text }) => lineOf(phrase, { start, end, text }));
    }),
  );
