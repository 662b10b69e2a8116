/** So many letters may stand in a text already when it is first read. */
const MOST_EARLY = 2;

/** A part of a text. */
export type Part = readonly [start: number, stop: number];

/** The part of `after` between those that it has in common with `before`. */
function insertion(before: string, after: string): Part {
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start++;
  let end = 0;
  while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end++;
  return [start, after.length - end];
}

const isLetter = (char = '') => /[\p{L}\d]/u.test(char);

/** "big " before "boat" is found as "ig b", also by browsers. */
function fromWordStart(text: string, [start, stop]: Part): Part {
  if (!isLetter(text[stop])) return [start, stop];
  for (let by = 0; by < stop - start; by++) {
    if (!isLetter(text[start - by - 1])) return [start - by, stop - by];
    if (text[start - by - 1] !== text[stop - by - 1]) break;
  }
  return [start, stop];
}

/** Where so many letters may have turned `before` into `after`. A program may write on by itself. */
function mayBeTyped([start, stop]: Part, before: string, after: string, most: number): boolean {
  const rest = after.slice(stop);
  return (
    stop - start <= most &&
    start + rest.length <= before.length &&
    before.startsWith(after.slice(0, start)) &&
    before.endsWith(rest)
  );
}

const CHOSEN = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]/u;

/** Accents can have keys of their own, and words of some scripts are spelt out and then chosen. */
export const mostKeysFor = (text: string) => (CHOSEN.test(text) ? Infinity : text.normalize('NFD').length);

/**
 * What was put into `before`; `changed` is the part of `after` that its program told of, for a new word may begin or
 * end like the one in whose place it was typed. When that is less than was typed, `before` was read too late and the
 * first letters are in it already.
 */
export function insertedText(
  before: string,
  after: string,
  typed = 0,
  changed: Part | null = null,
  isUncounted = false,
): string {
  if (typed >= mostKeysFor(after)) return after;
  const isTold = changed !== null && mayBeTyped(changed, before, after, isUncounted ? Infinity : typed);
  const [start, stop] = fromWordStart(after, isTold ? changed : insertion(before, after));
  if (start === stop) return '';
  const early = Math.max(0, typed - mostKeysFor(after.slice(start, stop)));
  return after.slice(Math.max(0, start - early), stop);
}

/** Whether `after` is `before` with something added within a line, as more typing makes it. */
export function isTypedOn(before: string, after: string): boolean {
  const added = insertedText(before, after);
  return after.length === before.length + added.length && !added.includes('\n');
}

/**
 * What was typed on a terminal's line. Null where its program wrote there too, and empty where the letters did not show,
 * as those of a password.
 */
export function typedOnLine(before: string, after: string, typed: number, isPasted = false): string | null {
  const [start, stop] = insertion(before, after);
  const lineEnd = after.indexOf('\n', start);
  const end = lineEnd < 0 ? stop : Math.min(stop, lineEnd);
  const shown = end - start;
  if (isPasted && shown === 0) return '';
  if (shown > typed) return isPasted ? after.slice(start, end) : null;
  return typed - shown > MOST_EARLY ? '' : after.slice(Math.max(0, end - typed), end);
}

/** Some editors keep marks of their own in the field that gets the keys. */
export const visible = (text: string | null) => (text && /[^\s\p{C}]/u.test(text) ? text : undefined);

/** Some pages turn the letters of an ordinary field into dots. */
export const isDots = (text: string | null) => text !== null && /^[•●◦■]+$/.test(text);

/** A number and what stands around it in its field: "5 min", "Page 3 of 17". */
const WITH_UNIT = /^(?<lead>\D*?)(?<number>[-+]?\d+(?:[.,]\d+)*)(?<rest>\D.*)?$/s;

/** Such as "March 2026". */
const MONTH = /\p{L}\.?\s\d{4}$/u;

/** Hexadecimal digits are no units. Only a rest that was there before may have digits, unlike a time's. */
export function withoutUnit(before: string | null, after: string): string {
  const parts = /^[\dA-F]+$/i.test(after) || MONTH.test(after) ? null : WITH_UNIT.exec(after)?.groups;
  if (!parts) return after;
  const { lead, number = after, rest = '' } = parts;
  const old = before === null ? undefined : WITH_UNIT.exec(before)?.groups;
  const isKept = /^\s\D/.test(rest) && old?.lead === lead && old?.rest === rest;
  return isKept || !/\d/.test(rest) ? number : after;
}
