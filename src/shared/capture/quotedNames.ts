import { escapeRegExp } from '../escapeRegExp';

/** Letters and digits of scripts that put blanks between words. */
export const SPACED = '[\\p{Script=Latin}\\p{Script=Greek}\\p{Script=Cyrillic}\\p{N}]';

const SIGN = '["“”„«»「」『』]';
const PLAIN = '[^"“”„«»「」『』]';
/** Each language has its own. */
const QUOTES = ['""', '“”', '””', '„“', '„”', '„"', '«»', '»«', '「」', '『』'];
const PAIR = new RegExp(QUOTES.map(([open, close]) => `${open}${PLAIN}+${close}`).join('|'), 'gu');
/** From the first sign to the last, or to the end of a title that was cut. */
const CLOSING = '(?:(?<=\\S)["“«]|[”»」』])';
const WHOLE = new RegExp(`${SIGN}.+${CLOSING}(?=${PLAIN}*$)|(?<!${SPACED})${SIGN}.+$|${SIGN}.+${SIGN}`, 'su');

interface Quoted {
  name: string;
  start: number;
  end: number;
}

/** What a title quotes, such as the names of controls. */
export function quotedNames(title: string): Quoted[] {
  const pairs = Array.from(title.matchAll(PAIR));
  // Signs that are left over, or beside which only one blank stands, belong to a name.
  const isClear =
    !new RegExp(SIGN).test(title.replace(PAIR, '')) &&
    pairs.every(([pair]) => /^.\s/.test(pair) === /\s.$/.test(pair));
  const whole = isClear ? null : title.match(WHOLE);
  return (whole ? [whole] : pairs).map(({ 0: quoted, index }) => {
    const name = quoted.slice(1).replace(new RegExp(`${SIGN}$`), '');
    return { name: name.trim(), start: index! + 1, end: index! + 1 + name.length };
  });
}

/** Whether a text quotes the name wherever it has it. */
export function quotesName(text: string, name: string): boolean {
  const isQuoted = quotedIn(text);
  return Array.from(text.matchAll(new RegExp(escapeRegExp(name), 'g'))).every(({ index }) => isQuoted(index));
}

export function quotedIn(text: string): (at: number) => boolean {
  const names = quotedNames(text);
  return (at) => names.some(({ start, end }) => start <= at && at < end);
}
