import type { FurtherReading, Phrase } from './phrases';

/*
 * OCR misreads addresses, numbers and keys, so that a search for sensitive values misses them. For each kind of value there
 * is a pattern of what may be read for it. What matches gets a further reading, a text that the search finds:
 *
 * - E-mail addresses and numbers are mended. The digits of an address become "x": beside the at sign, they would pass for a
 *   number.
 * - For an IP address, or a key of a known form, another one stands in. It is marked, as it serves only that search: somebody
 *   who hides "10.0.0.1" must not hide every IP address.
 * - Other long tokens are mended too.
 */

interface Kind {
  /** What may be read for such a value. */
  misread: RegExp;
  /** Tells it from other texts that match. */
  isOne?: (match: string) => boolean;
  /** Mends the match, or stands in for it. */
  readAs: ((match: string) => string) | string;
}

const pattern = (...parts: string[]) => new RegExp(parts.join(''), 'g');
const joined = (text: string) => text.replaceAll(' ', '');
const count = (text: string, what: RegExp) => text.match(what)?.length ?? 0;

const DOT = '(?: ?[.,] ?)';
/** Accented letters too, of which some are misread digits. */
const LETTER = '\\wÀ-ɏ';
/** Of an address. For an "l" or "i" OCR sees a one, or both. After a number, that may be part of an amount or a version. */
export const LAST_PART = '(?=[a-z]|1[ilot]|(?<=[A-Za-z][\\w-]* ?[.,] ?)1[a-z])[a-z01]{2,6}';

/**
 * Dots are read as commas, and with blanks around them. A comma before an address parts it from another value, unless all
 * of its dots are commas.
 */
const EMAIL = pattern(
  `(?<![${LETTER}%+-])(?:[${LETTER}+-]+(?:\\.|,(?=[^.@©®]*[@©®] ?[\\w-]+ ?,)) ?){0,3}[${LETTER}%+@-]*[${LETTER}%+-]`,
  // Small at signs get a bracket, which code closes again.
  '(?:(?:\\((?!\\S*\\)))?[@©®] ?| [@©®](?=\\S))',
  `(?:[\\w-]+${DOT})+?`,
  `${LAST_PART}(?![\\w-]|\\.\\w)`,
);
/** Without other mistakes than a gap before the at sign, it may be any address. */
const PARTED_EMAIL = pattern(`(?<![${LETTER}.%+-])[${LETTER}.%+-]+ @(?:[A-Za-z\\d-]+\\.)+[A-Za-z]{2,}`);

/** The border of a cell would pass for the first digit of the number beside it. */
const BORDERED_NUMBER = /(?<!\S)\|\d{3}[\d -]{7,}/g;

/** A one is read as a letter, and a slashed zero as 60. */
const OCTET = '(?:[\\dlI|]{1,2}|[12lI|]\\d\\d|[3-9]60)';
const IPV4 = pattern(`(?<![\\w.|])${OCTET}(?:\\.${OCTET}){3}(?![\\w.])`);

const HEX_DIGIT = '[\\da-fhA-FOolIS]';
/** In the global and the local ranges. */
const IPV6 = pattern(
  `\\b(?:2[0O@][0O@][1lI]|2[4-6a][0O]${HEX_DIGIT}|fe8[0O]|fd${HEX_DIGIT}{2})`,
  `(?:(?: ?[:;]){1,2} ?${HEX_DIGIT}{1,5}){2,7}\\b`,
);

/** In a web address that holds a key. */
const HOST = '@[\\w-]+\\.[a-z]';
/** After a narrow blank that OCR has lost. */
const NEXT_WORD = ',[a-z]+(?!\\S)';
/** OCR splits a key at a narrow letter or an underscore. A word, a date, an amount or a version after it is no piece of it. */
const PIECE = `(?!\\|?[(\\[]|v\\d+\\.\\d)(?=[^\\s.,:/]*(?:[a-z][A-Z]|[A-Z]{2}[a-z]|[A-Za-z]\\d|\\d[A-Za-z]|[A-Z]{3}))(?:(?!${HOST})[^\\s,])+`;
/** Only between two others. */
const SHORT_PIECE = '(?: [A-Z\\d]{1,3})?';

/** What may be read for the beginnings that `detectSensitive` knows. */
const MISREAD_BEGINNINGS = [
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
const BEGINNING = `[lI|]?(?:${MISREAD_BEGINNINGS.join('|')})`;
/** A known beginning and a body, which may have been split, and whose signs are misread letters. */
const KEY = pattern(
  `(?<![A-Za-z\\d])${BEGINNING}(?:(?!${NEXT_WORD}|${HOST})\\S){2,}`,
  `(?:(?<![.,])${SHORT_PIECE} ${PIECE}){0,6}(?<![.,"'])`,
);

/** With a stray sign in it, or split in two or three. */
const TOKEN = pattern(
  `(?!["']|(?<=: ?/?)/)(?:(?!${HOST})[^\\s.:\\\\=,]){8,}`,
  `(?:${SHORT_PIECE} (?!\\S*[.:]\\w)${PIECE}){0,2}(?<!["'])`,
);
const SHORTEST_TOKEN = 32;

/** Above each, one that was misread. */
const KINDS: readonly Kind[] = [
  // "tom@example, com"
  { misread: EMAIL, isOne: isAddress, readAs: mendedAddress },
  // "cruz @Acme.Technology"
  { misread: PARTED_EMAIL, isOne: isAddress, readAs: mendedAddress },
  // "|5296-4467-8803-1232"
  { misread: BORDERED_NUMBER, readAs: (number) => number.slice(1) },
  // "192.168.360.193"
  { misread: IPV4, readAs: '10.0.0.1' },
  // "fe80:0:ch8a::1"
  { misread: IPV6, readAs: '2001:db8::1' },
  // "sk_live 51HNlwsekkqH8kQrPTsDSuFE"
  { misread: KEY, isOne: isKey, readAs: `sk-${'x'.repeat(30)}` },
  // "0f1e2d3c4b5a6978 8796a5b4c3d2e1f0"
  { misread: TOKEN, isOne: isToken, readAs: (token) => joined(token).replace(/[^\w+-]/g, 'X') },
];

/** The further readings of the values in a phrase that may be misread. */
export function misreadValues({ text, splits }: Pick<Phrase, 'text' | 'splits'>): FurtherReading[] {
  return KINDS.flatMap(({ misread, isOne, readAs }) =>
    Array.from(text.matchAll(misread)).flatMap(({ 0: match, index: start }) => {
      if (isOne && !isOne(match)) return [];
      const end = start + match.length;
      const isStandIn = typeof readAs === 'string';
      const value = isStandIn ? readAs : readAs(match);
      const isRight = value === match && !splits.some((at) => at > start && at < end);
      return isRight ? [] : [{ start, end, text: value, isStandIn }];
    }),
  );
}

/** Rather than a key before the host that it is for. Only the key is a secret. */
function isAddress(text: string): boolean {
  const name = text.slice(0, Math.max(0, text.indexOf('@')));
  return name.length < SHORTEST_TOKEN && !startsKey(name);
}

function mendedAddress(text: string): string {
  const address = joined(text)
    .replaceAll(',', '.')
    .replace(/\(?[@©®]/, '@');
  // The look-alike repair would take digits and the at sign beside them for one number.
  return address.replace(/\d|@(?=.*@)/g, 'x');
}

function isKey(text: string): boolean {
  const body = text.replace(new RegExp(`^${BEGINNING}`), '');
  return count(body, /\d|[A-Z]/g) >= 4 && joined(body).length >= 12;
}

/** Whether a key of a known form begins here, so that few letters after it are enough. */
export const startsKey = (text: string) => text.search(KEY) === 0;

function isToken(text: string): boolean {
  const pieces = text.split(/[ /]/).filter((piece) => piece.length > 3);
  return joined(text).length >= SHORTEST_TOKEN && pieces.every(isRandom);
}

const CHANGES = /[a-z](?=[A-Z])|[A-Za-z]\d|\d[A-Za-z]|[A-Z]{2}[a-z]/g;
/** Few words have four in a row, and hardly any have more. */
const CONSONANTS = /[B-DF-HJ-NP-TV-XZ](?=[B-DF-HJ-NP-TV-XZ]{3})/g;

export const isRandom = (word: string) => count(word, CHANGES) + count(word, CONSONANTS) >= word.length / 6;
