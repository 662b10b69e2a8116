import { escapeRegExp } from '../escapeRegExp';

/** Shorter words are like too many others. */
const LONG_WORD = /^\p{L}{5,}$/u;

/** Letters that Unicode does not take apart from their accents, and signs of the same shape. */
const PLAIN: Record<string, string> = {
  ...{ ß: 'ss', æ: 'ae', œ: 'oe', ø: 'o', ł: 'l', đ: 'd', ð: 'd' },
  ...{ 0: 'o', 1: 'l', i: 'l', ı: 'l' },
};

export const plainLetters = (text: string) =>
  text
    .toLowerCase()
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/./gu, (letter) => PLAIN[letter] ?? letter);

/** OCR knows only English letters: for another Latin one, such as “ü” or “ß”, it reads up to two signs of any kind. */
const isForeign = (letter: string) => /(?![a-z])\p{Script=Latin}/iu.test(letter);

export const hasForeignLetter = (word: string) => Array.from(word.normalize('NFC')).some(isForeign);

/**
 * Whether OCR may have read the word as the other one: they are the same without accents and case, or one letter in a word
 * of five or more was lost, added, or read as one or two others. Digits have to be the same.
 */
export function areAlike(word: string, read: string): boolean {
  const [wanted, text] = [plainLetters(word), plainLetters(read)];
  if (wanted === text) return true;
  if (text.length > 2 * wanted.length) return false;
  if (hasForeignLetter(word)) {
    const letters = Array.from(word.normalize('NFC'), (letter) =>
      isForeign(letter) ? '.{0,2}' : escapeRegExp(plainLetters(letter)),
    );
    return new RegExp(`^${letters.join('')}$`, 'u').test(text);
  }
  const shared = sharedLetters(wanted, text);
  const lost = wanted.length - shared;
  return LONG_WORD.test(word) && lost <= 1 && text.length - shared <= lost + 1;
}

/** How many letters two words have in common at their beginnings and ends. */
function sharedLetters(one: string, other: string): number {
  const shorter = Math.min(one.length, other.length);
  let start = 0;
  while (start < shorter && one[start] === other[start]) start++;
  let end = 0;
  while (end < shorter - start && one.at(-1 - end) === other.at(-1 - end)) end++;
  return start + end;
}

/** Whether at least half of the word was read right, at its beginning and end. */
export function sharesHalf(word: string, read: string): boolean {
  const [wanted, text] = [plainLetters(word), plainLetters(read)];
  return sharedLetters(wanted, text) >= Math.max(wanted.length, text.length) / 2;
}

/** Without the signs around it. What stands between blanks is one word, also an address. */
export const withoutSigns = (word: string) => word.replace(/^[^\p{L}\p{N}]+|[^\p{L}\p{N}]+$/gu, '');
