import { areAlike, hasForeignLetter, plainLetters, sharesHalf } from './alikeWords';

interface PlacedWord {
  text: string;
  start: number;
  end: number;
}

/** The words of a text, also as addresses and file names write them. */
function wordsIn(text: string): PlacedWord[] {
  const apart = text.replace(/%[\dA-F]{2}/gi, '   ');
  return Array.from(apart.matchAll(/[\p{L}\p{N}]+/gu), ({ index, 0: word }) => {
    return { text: word, start: index, end: index + word.length };
  });
}

const isCapital = (word: string) => /^\p{Lu}/u.test(word);

/**
 * Whether OCR may have read the query as these words. In a name, one word may be like it only by half, and without its
 * capital, if another one of five letters or more is alike: the frame of a spreadsheet's selected cell touches the letters.
 */
function mayBeRead(query: readonly string[], read: readonly string[]): boolean {
  const others = [...query.keys()].filter((at) => !areAlike(query[at]!, read[at]!));
  // Or “Voß” would be found in every “vor”.
  const needsCapital = query.length === 1 && hasForeignLetter(query[0]!);
  if (others.length === 0) return !needsCapital || isCapital(read[0]!);
  const [other] = others as [number];
  const isSure = query.some((word, at) => at !== other && plainLetters(word).length >= 5);
  return (
    others.length === 1 &&
    isSure &&
    query.every(isCapital) &&
    read.every((word, at) => at === other || isCapital(word)) &&
    sharesHalf(query[other]!, read[other]!)
  );
}

/** The places of the words that OCR may have read for the query. */
export function findMisread(text: string, query: string): [start: number, end: number][] {
  const wanted = wordsIn(query).map((word) => word.text);
  const words = wordsIn(text);
  if (wanted.length === 0) return [];
  return words.slice(wanted.length - 1).flatMap(({ end }, at) => {
    const read = words.slice(at, at + wanted.length).map((word) => word.text);
    return mayBeRead(wanted, read) ? [[words[at]!.start, end]] : [];
  });
}
