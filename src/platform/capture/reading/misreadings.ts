// Undoes the mistakes that OCR makes in addresses, numbers and keys. What comes out only has to be found as one, so an "x"
// stands for what can't be known.
import type { Phrase, Repaired } from './phrases';

/** What mends a match answers null where that is something else. */
type Repair = [misread: RegExp, mend: (match: string) => string | null];

const pattern = (...parts: string[]) => new RegExp(parts.join(''), 'g');
const joined = (text: string) => text.replaceAll(' ', '');
const count = (text: string, what: RegExp) => text.match(what)?.length ?? 0;

/** These stand in for misread values that can't be mended. */
const SOME_IPV4 = '10.0.0.1';
const SOME_IPV6 = '2001:db8::1';
const SOME_KEY = `sk-${'x'.repeat(30)}`;
const STAND_INS = [SOME_IPV4, SOME_IPV6, SOME_KEY];

const DOT = '(?: ?[.,] ?)';

/** Accented letters too, of which some are misread digits. */
const LETTER = '\\wÀ-ɏ';

function addressOf(text: string): string | null {
  if (isKeyForHost(text)) return null;
  const address = joined(text)
    .replaceAll(',', '.')
    .replace(/\(?[@©®]/, '@');
  // The look-alike repair would take digits and the at sign beside them for one number.
  return address.replace(/\d|@(?=.*@)/g, 'x');
}

/** Of an address. For an "l" or "i" OCR sees a one, or both. After a number, that may be part of an amount or a version. */
export const LAST_PART = '(?=[a-z]|1[ilot]|(?<=[A-Za-z][\\w-]* ?[.,] ?)1[a-z])[a-z01]{2,6}';

/**
 * Dots are read as commas, and with blanks around them. A comma before an address parts it from another value, unless all
 * of its dots are commas.
 */
const EMAIL: Repair = [
  pattern(
    `(?<![${LETTER}%+-])(?:[${LETTER}+-]+(?:\\.|,(?=[^.@©®]*[@©®] ?[\\w-]+ ?,)) ?){0,3}[${LETTER}%+@-]*[${LETTER}%+-]`,
    // Small at signs get a bracket, which code closes again.
    '(?:(?:\\((?!\\S*\\)))?[@©®] ?| [@©®](?=\\S))',
    `(?:[\\w-]+${DOT})+?`,
    `${LAST_PART}(?![\\w-]|\\.\\w)`,
  ),
  addressOf,
];

/** Without other mistakes than a gap before the at sign, it may be any address. */
const PARTED_EMAIL: Repair = [
  pattern(`(?<![${LETTER}.%+-])[${LETTER}.%+-]+ @(?:[A-Za-z\\d-]+\\.)+[A-Za-z]{2,}`),
  addressOf,
];

/** A one is read as a letter, and a slashed zero as 60. */
const OCTET = '(?:[\\dlI|]{1,2}|[12lI|]\\d\\d|[3-9]60)';

const IPV4: Repair = [pattern(`(?<![\\w.|])${OCTET}(?:\\.${OCTET}){3}(?![\\w.])`), () => SOME_IPV4];

const HEX_DIGIT = '[\\da-fhA-FOolIS]';

/** In the global and the local ranges. */
const IPV6: Repair = [
  pattern(
    `\\b(?:2[0O@][0O@][1lI]|2[4-6a][0O]${HEX_DIGIT}|fe8[0O]|fd${HEX_DIGIT}{2})`,
    `(?:(?: ?[:;]){1,2} ?${HEX_DIGIT}{1,5}){2,7}\\b`,
  ),
  () => SOME_IPV6,
];

/** In a web address that holds a key. */
const HOST = '@[\\w-]+\\.[a-z]';
/** After a narrow blank that OCR has lost. */
const NEXT_WORD = ',[a-z]+(?!\\S)';
/** OCR splits a key at a narrow letter or an underscore. A word, a date, an amount or a version after it is no piece of it. */
const PIECE = `(?!\\|?[(\\[]|v\\d+\\.\\d)(?=[^\\s.,:/]*(?:[a-z][A-Z]|[A-Z]{2}[a-z]|[A-Za-z]\\d|\\d[A-Za-z]|[A-Z]{3}))(?:(?!${HOST})[^\\s,])+`;
/** Only between two others. */
const SHORT_PIECE = '(?: [A-Z\\d]{1,3})?';

const KEY_STARTS = [
  '[sSpr][kK][_ .-]{1,3}(?:[l1I][i1l]ve|test)[_ .-]{0,3}',
  '[sS][kKh] ?[-–—~] ?',
  '[gq9]h[pousr][_ ]{1,3}',
  'github[_ ]{1,2}pat[_ ]{1,2}',
  '[xX]{1,2}[oO0gqQ][xX]{1,2}[abhprs6]{1,2} ?[-–—~] ?',
  'A ?K ?[Il1T|] ?A',
  'A[Il1T|]{1,2}[zZ2]a',
  'ey[J\\]I)]',
];
/** The text cursor before a key is read as a letter of it. */
const KEY_START = `[lI|]?(?:${KEY_STARTS.join('|')})`;

/** A known beginning and a body, which may have been split, and whose signs are misread letters. */
const KEY: Repair = [
  pattern(
    `(?<![A-Za-z\\d])${KEY_START}(?:(?!${NEXT_WORD}|${HOST})\\S){2,}`,
    `(?:(?<![.,])${SHORT_PIECE} ${PIECE}){0,6}(?<![.,"'])`,
  ),
  (text) => {
    const body = text.replace(new RegExp(`^${KEY_START}`), '');
    return count(body, /\d|[A-Z]/g) >= 4 && joined(body).length >= 12 ? SOME_KEY : null;
  },
];

const CHANGES = /[a-z](?=[A-Z])|[A-Za-z]\d|\d[A-Za-z]|[A-Z]{2}[a-z]/g;
/** Few words have four in a row, and hardly any have more. */
const CONSONANTS = /[B-DF-HJ-NP-TV-XZ](?=[B-DF-HJ-NP-TV-XZ]{3})/g;

export const isRandom = (word: string) => count(word, CHANGES) + count(word, CONSONANTS) >= word.length / 6;

/** Whether a key of a known form begins here, so that few letters after it are enough. */
export const startsKey = (text: string) => text.search(KEY[0]) === 0;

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
    `(?:${SHORT_PIECE} (?!\\S*[.:]\\w)${PIECE}){0,2}(?<!["'])`,
  ),
  (text) => {
    const token = joined(text).replace(/[^\w+-]/g, 'X');
    const pieces = text.split(/[ /]/).filter((piece) => piece.length > 3);
    return token.length >= SHORTEST_TOKEN && pieces.every(isRandom) ? token : null;
  },
];

/** The border of a cell would pass for the first digit of the number beside it. */
const BORDERED_NUMBER: Repair = [/(?<!\S)\|\d{3}[\d -]{7,}/g, (text) => text.slice(1)];

const REPAIRS = [EMAIL, PARTED_EMAIL, BORDERED_NUMBER, IPV4, IPV6, KEY, TOKEN];

/** The stretches of a text that may be misread, each as it may really read. */
export function repairsOf({ text, splits }: Pick<Phrase, 'text' | 'splits'>): Repaired[] {
  return REPAIRS.flatMap(([misread, mend]) =>
    Array.from(text.matchAll(misread)).flatMap(({ 0: match, index: start }) => {
      const end = start + match.length;
      const mended = mend(match);
      const isWhole = mended === text.slice(start, end) && !splits.some((at) => at > start && at < end);
      return mended === null || isWhole
        ? []
        : [{ start, end, text: mended, isStandIn: STAND_INS.includes(mended) }];
    }),
  );
}
