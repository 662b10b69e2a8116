// A cell that is too narrow for a value ends it with an ellipsis. Once the list has changed, its program no longer tells the
// rest.
import type { RecognizedLine } from '../types';
import { lineOf, type Phrase } from './phrases';

/**
 * What is cut off earlier gives nothing away. After the at sign, a number is the version of a package, or else a size or a
 * year, unless a first and a last name stand before it.
 */
const ADDRESS =
  /(?=\S{12})[\wÀ-ɏ.%+-]+@(?!\d+\.\d)(?:(?<=[^\s\d]\.[^\s\d]\S*@)|(?!\d+\b(?!\.[a-z])))[\w.-]*$/;
/** After other words, only blanks in their places tell it from any number. */
const CARD_NUMBER = /(?<=^|\D (?=\d+ ))(?:2[2-7]|[3-6]\d)\d\d ?\d{4} ?\d\d ?\d\d ?\d{0,3}$/;

/** Each is read as a whole value of its kind. */
const READ_AS = [
  [ADDRESS, 'x@x.xx'],
  [CARD_NUMBER, '4111 1111 1111 1111'],
] as const;

export const shortenedValues = (phrases: readonly Phrase[]): RecognizedLine[] =>
  phrases.flatMap((phrase) =>
    Array.from(phrase.text.matchAll(/ ?(?:…|\.{2,})/g)).flatMap(({ index: end }) =>
      READ_AS.flatMap(([shown, text]) => {
        const start = phrase.text.slice(0, end).search(shown);
        return start < 0 ? [] : lineOf(phrase, { start, end, text, isStandIn: true });
      }),
    ),
  );
