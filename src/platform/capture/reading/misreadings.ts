// Undoes the mistakes that OCR makes in addresses, numbers and keys.

export interface Repaired {
  start: number;
  end: number;
  text: string;
}

type Repair = [misread: RegExp, mend: (match: string) => string];

const DIGITS: Record<string, string> = {
  O: '0',
  o: '0',
  Q: '0',
  D: '0',
  '@': '0',
  l: '1',
  I: '1',
  i: '1',
  '|': '1',
  S: '5',
  B: '8',
  '£': '6',
  Z: '2',
};
const DIGIT = '[\\dOoQD@lIi|SBZ£]';
const HEX_DIGIT = '[\\da-fhA-FOolIS]';
const DOT = '(?: ?[.,] ?)';
const DASH = '(?: ?[-–—~=]{1,2} ?)';
const START = '(?<![\\w$€£]|\\d[.,])';
const END = '(?!\\w|[.,]\\d)';
export const ENDINGS = 'com|org|net|edu|gov|io|co|uk|de|fr|eu|info|dev';
const MISREAD_ENDINGS = ENDINGS.replaceAll('o', '[o0]');
/** A comma before an address parts it from another value, unless all of its dots are read as commas. */
const NAME_DOT = '(?:\\.|,(?=[^.@©®]*[@©®] ?[\\w-]+ ?,))';

const pattern = (source: string) => new RegExp(source, 'g');
const joined = (text: string) => text.replaceAll(' ', '');
const count = (text: string, what: RegExp) => text.match(what)?.length ?? 0;

/** Mostly digits already, or it is a word. */
const asNumber = (separator: string) => (text: string) =>
  count(text, /\d/g) < 2 * count(text, /[A-Za-z@|£]/g)
    ? text
    : text.replace(/[A-Za-z@|£]/g, (char) => DIGITS[char]!).replace(/[ .,–—~=-]+/g, separator);

/** A slashed or dotted zero is read as two digits, and an address then has too high a number. */
const SLASHED_ZERO = /(?<=\b[3-9])60(?=\.|$)/g;

/** In a web address that holds a key. */
const HOST = '@[\\w-]+\\.[a-z]';

/** OCR splits a key at a narrow letter or an underscore. A word, a date, an amount or a version after it is no piece of it. */
const PIECE = `(?!\\|?[(\\[]|v\\d+\\.\\d)(?=[^\\s.,:/]*(?:[a-z][A-Z]|[A-Z]{2}[a-z]|[A-Za-z]\\d|\\d[A-Za-z]|[A-Z]{3}))(?:(?!${HOST})[^\\s,])+`;
const SHORT_PIECE = '(?!(?:a[nst]?|by|i[fns]|o[fnr]|to|and|for|was|the) )[^\\s.,]{1,3}';

/** After a narrow blank that OCR has lost. */
const NEXT_WORD = ',[a-z]+(?!\\S)';

/** The text cursor before a key is read as a letter of it. */
const CURSOR = '[lI|]?';

/** A prefix of a key and its body, which may have been split, and whose signs are misread letters. */
function key(form: string, prefix: string, length = 90): Repair {
  const misread = `${CURSOR}(?:${form})`;
  const start = new RegExp(`^${misread}`);
  // A key that has about its full length is complete.
  const blank = `(?<!\\S{${length - 2}}|[.,]) `;
  const body = `(?:(?!${NEXT_WORD}|${HOST})\\S){2,}(?:${blank}(?:${SHORT_PIECE} ){0,2}${PIECE}){0,6}(?<![.,"'])`;
  const mend = (text: string) => {
    const rest = joined(text.replace(start, '')).replace(/[^A-Za-z\d]/g, 'X');
    const isRandom = count(text.replace(start, ''), /\d|[A-Z]/g) >= 4 && rest.length >= 12;
    if (!isRandom) return text;
    // Narrow letters get lost, and some forms need their full length.
    return prefix === 'AKIA'
      ? prefix + rest.toUpperCase().padEnd(16, 'X').slice(0, 16)
      : prefix + rest.padEnd(30, 'X');
  };
  return [pattern(`(?<![A-Za-z\\d])${misread}${body}`), mend];
}

const KEYS: readonly Repair[] = [
  key('[sSpr][kK][_ .-]{1,3}(?:[l1I][i1l]ve|test)[_ .-]{0,3}', 'sk_live_'),
  key('[sS][kKh] ?[-–—~] ?', 'sk-'),
  key('[gq9]h[pousr][_ ]{1,3}', 'ghp_', 40),
  key('github[_ ]{1,2}pat[_ ]{1,2}', 'github_pat_'),
  key('[xX]{1,2}[oO0gqQ][xX]{1,2}[abhprs6]{1,2} ?[-–—~] ?', 'xoxb-'),
  key('A ?K ?[Il1T|] ?A', 'AKIA', 20),
  key('A[Il1T|]{1,2}[zZ2]a', 'AIza', 39),
  key('ey[J\\]I)]', 'eyJhbGciOiJ.eyJzdWIiO.'),
];

const REPAIRS: readonly Repair[] = [
  // E-mail addresses: a comma for a dot, blanks around the signs.
  [
    pattern(
      `\\b(?:[\\w+-]+${NAME_DOT}){0,3}[\\w%+-]+(?:[@©®] ?| [@©®](?=\\S+[.,] ?[a-z]))(?:[\\w-]+${DOT})+?(?:${MISREAD_ENDINGS})(?:${DOT}(?:${MISREAD_ENDINGS}))?\\b`,
    ),
    (text) =>
      joined(text)
        .replaceAll(',', '.')
        .replace(/[©®]/, '@')
        .replace(/0(?=[a-z]*$)/, 'o'),
  ],
  // Any ending.
  [
    pattern(
      `\\b(?:[a-z][\\w+-]*${NAME_DOT} ?){0,2}[\\w%+-]+@[\\w-]+(?:(?: ?[.,][\\w-]+)* ?[.,][a-z]{2,6}|[.,] [a-z]{2,3})\\b`,
    ),
    (text) => (/@.*[ ,]/.test(text) ? joined(text).replaceAll(',', '.') : text),
  ],
  // Cut off by a spreadsheet's cell, whose mark is a small triangle.
  [/[\w.%+-]{3,}@[\w-]{4,}\.[a-z]?[?>»›¥{}](?!\S)/g, (text) => `${text.slice(0, -1)}com`],
  // A slashed zero in the name.
  [
    /[\w.+-]+(?:@[\w.+-]*){1,2}@[\w-]+(?:\.[\w-]+)*\.[a-z]{2,}/g,
    (text) => text.replace(/[@\d](?=.*@)/g, 'x'),
  ],
  // The look-alike repair would take digits and the at sign after them for one number.
  [
    /[\w.%+-]+@[\w-]+(?:\.[\w-]+)*\.[a-z]{2,}/g,
    (text) =>
      count(/[\dOoQDlISB.-]*@[\dOoQDlISB.-]*/.exec(text)![0], /\d/g) < 3 ? text : text.replace(/\d/g, 'x'),
  ],
  [
    pattern(`[\\w.+-]{2,}@[\\w.-]{3,} (?:${ENDINGS})\\b`),
    (text) => (/@.*\./.test(text) ? text : text.replace(' ', '.')),
  ],
  // Phone and social security numbers. A thousands separator never has four digits after it.
  [
    pattern(`${START}${DIGIT}{3}(?:${DOT}|${DASH})${DIGIT}{3}(?:${DOT}|${DASH})${DIGIT}{4}${END}`),
    asNumber('-'),
  ],
  [pattern(`${START}${DIGIT}{3}${DASH}${DIGIT}{2}${DASH}${DIGIT}{4}${END}`), asNumber('-')],
  [
    pattern(`[({[]\\d{3}[)}\\]] ?\\d{3}${DASH}\\d{4}${END}`),
    (text) => `(${text.slice(1, 4)})${asNumber('-')(text.slice(5).trim())}`,
  ],
  [pattern(`${START}${DIGIT}{4}(?:${DASH}${DIGIT}{4}){3}${END}`), asNumber('-')],
  // IPv4, unless it is an amount: groups of three with one kind of separator, or with decimals.
  [
    pattern(`${START}${DIGIT}{1,3}(?:${DOT}${DIGIT}{1,3}){3}${END}`),
    (text) =>
      /^\d+(?:,\d{3})+(?:\.\d\d)?$|^\d+(?:\.\d{3})+,\d\d$|^\d+(?:, \d+)+$|^[\d.]+, [\d.]+$/.test(text) &&
      !/^192.168/.test(text)
        ? text
        : asNumber('.')(text).replace(SLASHED_ZERO, '0'),
  ],
  // The look-alike repair would take the at sign before an address for its first digit, and a label's colon is no part
  // of it.
  [
    /(?:@|(?<=[a-z]{2}):)(?:\d{1,3}(?:\.\d{1,3}){3}|[\da-f]{1,4}(?::[\da-f]{0,4}){2,7})(?![\w.])/g,
    (text) => ` ${text.slice(1)}`,
  ],
  // IPv6 in the global and the local ranges.
  [
    pattern(
      `\\b(?:2[0O@][0O@][1lI]|2[4-6a][0O]${HEX_DIGIT}|fe8[0O]|fd${HEX_DIGIT}{2})(?:(?: ?[:;]){1,2} ?${HEX_DIGIT}{1,5}){2,7}\\b`,
    ),
    (text) => {
      const groups = joined(text)
        .replace(/[OolIS@]/g, (char) => DIGITS[char]!)
        .replaceAll('h', 'b')
        .split(/[:;]+/)
        .map((group) => group.slice(0, 4));
      return groups.length === 8 ? groups.join(':') : `${groups.slice(0, -1).join(':')}::${groups.at(-1)}`;
    },
  ],
  ...KEYS,
  // A long random token with a stray sign in it, or split in two or three.
  [
    pattern(
      `(?!["']|(?<=: ?/?)/)(?:(?!${HOST})[^\\s.:\\\\=,]){8,}(?: (?:${SHORT_PIECE} ){0,2}(?!\\S*[.:]\\w)${PIECE}){0,2}(?<!["'])`,
    ),
    mendToken,
  ],
];

const CHANGES = /[a-z](?=[A-Z])|[A-Za-z]\d|\d[A-Za-z]|[A-Z]{2}[a-z]/g;
/** Few words have four in a row, and hardly any have more. */
const CONSONANTS = /[B-DF-HJ-NP-TV-XZ](?=[B-DF-HJ-NP-TV-XZ]{3})/g;

export const isRandom = (word: string) => count(word, CHANGES) + count(word, CONSONANTS) >= word.length / 6;

/** Whether a key of a known form begins here, so that this is no further piece of another. */
export const startsKey = (text: string) => KEYS.some(([misread]) => text.search(misread) === 0);

function mendToken(text: string): string {
  const token = joined(text).replace(/[^\w+-]/g, 'X');
  const pieces = text.split(/[ /]/).filter((piece) => piece.length > 3);
  return token.length >= 32 && pieces.every(isRandom) ? token : text;
}

/** The stretches of a text that may be misread, each as it may really read. */
export function repairsOf(text: string): Repaired[] {
  const plain = text.replaceAll('¢', 'c').replace(/\|(?=\.[a-z])/g, 'l');
  return REPAIRS.flatMap(([misread, mend]) =>
    Array.from(plain.matchAll(misread)).flatMap(({ 0: match, index: start }) => {
      const [mended, end] = [mend(match), start + match.length];
      return mended === text.slice(start, end) ? [] : [{ start, end, text: mended }];
    }),
  );
}
