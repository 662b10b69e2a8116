// Undoes the mistakes that OCR makes in addresses, numbers and keys. What comes out only has to be found as one, so an "x"
// stands for what can't be known.
import type { Phrase, Repaired } from './phrases';

/** What mends a match answers null where that is something else. */
type Repair = [misread: RegExp, mend: (match: string) => string | null];

const pattern = (...parts: string[]) => new RegExp(parts.join(''), 'g');
const joined = (text: string) => text.replaceAll(' ', '');
const count = (text: string, what: RegExp) => text.match(what)?.length ?? 0;

const DOT = '(?: ?[.,] ?)';
const COMMON_ENDING = '(?:c[o0]m|[o0]rg|net|edu|gov|i[o0]|c[o0]|uk|de|fr|eu|inf[o0]|dev)';

/**
 * Dots are read as commas, and with blanks around them. A comma before an address parts it from another value, unless all
 * of its dots are commas.
 */
const EMAIL: Repair = [
  pattern(
    '(?<![\\w%+-])(?:[\\w+-]+(?:\\.|,(?=[^.@©®]*[@©®] ?[\\w-]+ ?,)) ?){0,3}[\\w%+@-]*[\\w%+-]',
    '(?:[@©®] ?| [@©®](?=\\S))',
    `(?:[\\w-]+${DOT})+?`,
    `(?:${COMMON_ENDING}(?:${DOT}${COMMON_ENDING})?|(?<=\\S)[a-z]{2,6}|[a-z]{2,3})(?![\\w-]|\\.\\w)`,
  ),
  (text) => {
    if (isKeyForHost(text)) return null;
    const address = joined(text).replaceAll(',', '.').replace(/[©®]/, '@');
    // The look-alike repair would take digits and the at sign beside them for one number.
    return address.replace(/\d|@(?=.*@)/g, 'x');
  },
];

/** A small triangle marks where a spreadsheet's cell cuts off its text. */
const CUT_OFF_EMAIL: Repair = [
  /[\w.%+-]{3,}@[\w-]{4,}\.[a-z]?[?>»›¥{}](?!\S)/g,
  (text) => `${text.slice(0, -1)}xx`,
];

/** Each digit, and what it is read as. */
const LOOK_ALIKES = ['0OoQD@', '1lIi|', '2Z', '5S', '6£', '8B'];
const DIGITS = new Map(LOOK_ALIKES.flatMap(([digit, ...others]) => others.map((char) => [char, digit!])));
const DIGIT = '[\\dOoQD@lIi|SBZ£]';
const SEPARATOR = '(?: ?[.,–—~=-]{1,2} ?)';
const START = '(?<![\\w$€£]|\\d[.,])';
const END = '(?!\\w|[.,]\\d)';

const groups = (...lengths: string[]) => lengths.map((length) => `${DIGIT}{${length}}`).join(SEPARATOR);

/** Mostly digits already, or it is a word. */
function asNumber(text: string, separator: string): string | null {
  if (count(text, /\d/g) < 2 * count(text, /[A-Za-z@|£]/g)) return null;
  return text.replace(/[A-Za-z@|£]/g, (char) => DIGITS.get(char) ?? char).replace(/[ .,–—~=-]+/g, separator);
}

/** Phone, social security and card numbers. A thousands separator never has four digits after it. */
const NUMBER: Repair = [
  pattern(
    `(?:${START}(?:${[groups('3', '3', '4'), groups('3', '2', '4'), groups('4', '4', '4', '4')].join('|')})`,
    `|[({[]\\d{3}[)}\\]] ?${groups('3', '4')})${END}`,
  ),
  (text) => asNumber(text.replace(/^[({[]/, '').replace(/[)}\]]/, '-'), '-'),
];

/** Groups of three with one kind of separator, or with decimals. */
const AMOUNT = /^\d+(?:,\d{3})+(?:\.\d\d)?$|^\d+(?:\.\d{3})+,\d\d$|^\d+(?:, \d+)+$|^[\d.]+, [\d.]+$/;
/** A slashed or dotted zero is read as two digits, and an address then has too high a number. */
const SLASHED_ZERO = /(?<=\b[3-9])60(?=\.|$)/g;

const IPV4: Repair = [
  pattern(START, groups('1,3', '1,3', '1,3', '1,3'), END),
  (text) => {
    const isAmount = AMOUNT.test(text) && !/^192.168/.test(text);
    return isAmount ? null : (asNumber(text, '.')?.replace(SLASHED_ZERO, '0') ?? null);
  },
];

const HEX_DIGIT = '[\\da-fhA-FOolIS]';

/** In the global and the local ranges. */
const IPV6: Repair = [
  pattern(
    `\\b(?:2[0O@][0O@][1lI]|2[4-6a][0O]${HEX_DIGIT}|fe8[0O]|fd${HEX_DIGIT}{2})`,
    `(?:(?: ?[:;]){1,2} ?${HEX_DIGIT}{1,5}){2,7}\\b`,
  ),
  () => '2001:db8::1',
];

/** The look-alike repair would take the sign before an address for its first digit or group. */
const AFTER_SIGN: Repair = [
  /(?:@|(?<=[a-z]{2}):)(?:\d{1,3}(?:\.\d{1,3}){3}|[\da-f]{1,4}(?::[\da-f]{0,4}){2,7})(?![\w.])/g,
  (text) => ` ${text.slice(1)}`,
];

/** In a web address that holds a key. */
const HOST = '@[\\w-]+\\.[a-z]';
/** After a narrow blank that OCR has lost. */
const NEXT_WORD = ',[a-z]+(?!\\S)';
/** OCR splits a key at a narrow letter or an underscore. A word, a date, an amount or a version after it is no piece of it. */
const PIECE = `(?!\\|?[(\\[]|v\\d+\\.\\d)(?=[^\\s.,:/]*(?:[a-z][A-Z]|[A-Z]{2}[a-z]|[A-Za-z]\\d|\\d[A-Za-z]|[A-Z]{3}))(?:(?!${HOST})[^\\s,])+`;
const SHORT_PIECE = '(?!(?:a[nst]?|by|i[fns]|o[fnr]|to|and|for|was|the) )[^\\s.,]{1,3}';
const MORE_PIECES = `(?: (?:${SHORT_PIECE} ){0,2}${PIECE})`;

/** The known beginnings of keys, each with the length of a whole key where all have the same. */
const KEY_FORMS: readonly (readonly [form: string, length?: number])[] = [
  ['[sSpr][kK][_ .-]{1,3}(?:[l1I][i1l]ve|test)[_ .-]{0,3}'],
  ['[sS][kKh] ?[-–—~] ?'],
  ['[gq9]h[pousr][_ ]{1,3}', 40],
  ['github[_ ]{1,2}pat[_ ]{1,2}'],
  ['[xX]{1,2}[oO0gqQ][xX]{1,2}[abhprs6]{1,2} ?[-–—~] ?'],
  ['A ?K ?[Il1T|] ?A', 20],
  ['A[Il1T|]{1,2}[zZ2]a', 39],
  ['ey[J\\]I)]'],
];
/** The text cursor before a key is read as a letter of it. */
const KEY_START = new RegExp(`^[lI|]?(?:${KEY_FORMS.map(([form]) => form).join('|')})`);

/** A beginning and a body, which may have been split, and whose signs are misread letters. */
const KEYS = KEY_FORMS.map(
  ([form, length = 90]): Repair => [
    pattern(
      `(?<![A-Za-z\\d])[lI|]?(?:${form})(?:(?!${NEXT_WORD}|${HOST})\\S){2,}`,
      // A key that has about its full length is complete.
      `(?:(?<!\\S{${length - 2}}|[.,])${MORE_PIECES}){0,6}(?<![.,"'])`,
    ),
    (text) => {
      const body = text.replace(KEY_START, '');
      return count(body, /\d|[A-Z]/g) >= 4 && joined(body).length >= 12 ? `sk-${'x'.repeat(30)}` : null;
    },
  ],
);

const CHANGES = /[a-z](?=[A-Z])|[A-Za-z]\d|\d[A-Za-z]|[A-Z]{2}[a-z]/g;
/** Few words have four in a row, and hardly any have more. */
const CONSONANTS = /[B-DF-HJ-NP-TV-XZ](?=[B-DF-HJ-NP-TV-XZ]{3})/g;

export const isRandom = (word: string) => count(word, CHANGES) + count(word, CONSONANTS) >= word.length / 6;

/** Whether a key of a known form begins here, so that this is no further piece of another. */
export const startsKey = (text: string) => KEYS.some(([misread]) => text.search(misread) === 0);

const SHORTEST_TOKEN = 32;

/** Whether this is no address, but a key before the host that it is for. Only the key is a secret. */
function isKeyForHost(text: string): boolean {
  const key = text.slice(0, Math.max(0, text.indexOf('@')));
  return key.length >= SHORTEST_TOKEN || startsKey(key);
}

/** With a stray sign in it, or split in two or three. */
const TOKEN: Repair = [
  pattern(
    `(?!["']|(?<=: ?/?)/)(?:(?!${HOST})[^\\s.:\\\\=,]){8,}`,
    `(?: (?:${SHORT_PIECE} ){0,2}(?!\\S*[.:]\\w)${PIECE}){0,2}(?<!["'])`,
  ),
  (text) => {
    const token = joined(text).replace(/[^\w+-]/g, 'X');
    const pieces = text.split(/[ /]/).filter((piece) => piece.length > 3);
    return token.length >= SHORTEST_TOKEN && pieces.every(isRandom) ? token : null;
  },
];

const REPAIRS = [EMAIL, CUT_OFF_EMAIL, NUMBER, IPV4, IPV6, AFTER_SIGN, ...KEYS, TOKEN];

/** The stretches of a text that may be misread, each as it may really read. */
export function repairsOf({ text, splits }: Pick<Phrase, 'text' | 'splits'>): Repaired[] {
  const plain = text.replaceAll('¢', 'c').replace(/\|(?=\.[a-z])/g, 'l');
  return REPAIRS.flatMap(([misread, mend]) =>
    Array.from(plain.matchAll(misread)).flatMap(({ 0: match, index: start }) => {
      const end = start + match.length;
      const mended = mend(match);
      const isWhole = mended === text.slice(start, end) && !splits.some((at) => at > start && at < end);
      return mended === null || isWhole ? [] : [{ start, end, text: mended }];
    }),
  );
}
