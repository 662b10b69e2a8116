/** Letters and digits of scripts that put blanks between words. */
export const SPACED = '[\\p{Script=Latin}\\p{Script=Greek}\\p{Script=Cyrillic}\\p{N}]';

/** Each language has its own signs, and some close with what others open with. */
const SIGN = '["“”„«»「」『』]';
const PLAIN = SIGN.replace('[', '[^');
const OPENING = `(?<!${SPACED})(?:["“”»](?![\\s.,;:!?)]|$)|[„«「『])`;
const CLOSING = '(?:(?<=\\S)["“”«]|[»」』])';

const SINGLE = new RegExp(`${OPENING}(${PLAIN}+)${CLOSING}`, 'gu');
/** From the first sign to the last, or to the end of a title that was cut. */
const WHOLE = new RegExp(`${OPENING}(.+?)(?:${CLOSING}${PLAIN}*)?$`, 'su');

interface Quoted {
  name: string;
  start: number;
}

/** What a title quotes, such as the names of controls. */
export function quotedNames(title: string): Quoted[] {
  // Signs that are left over belong to a name.
  const isClear = !new RegExp(SIGN).test(title.replace(SINGLE, ''));
  const found = isClear ? Array.from(title.matchAll(SINGLE)) : [title.match(WHOLE)];
  return found.flatMap((match) => (match ? { name: match[1]!, start: match.index! + 1 } : []));
}

export const isQuoted = (text: string, at: number): boolean =>
  quotedNames(text).some(({ name, start }) => start <= at && at < start + name.length);
