/** Some scripts have no blanks between words: there each letter counts as one. */
export const WORDS = /(?:(?![\p{scx=Han}\p{scx=Hira}\p{scx=Kana}\p{scx=Thai}])[\p{L}\p{M}\p{N}])+|\s+|./gsu;

export const isWord = (text: string) => /[\p{L}\p{N}]/u.test(text);

/** What parts a text from one that another person wrote before it at the same place, and may go on writing. */
export const gapBefore = (text: string) => (isWord(text.slice(0, 1)) && !text.endsWith(' ') ? ' ' : '');

interface Change {
  from: number;
  to: number;
  /** Where the stretch ends in what was changed. */
  end: number;
}

/** The one stretch of a text, or of its words, in which all changes lie. */
export function changeOf(base: string | readonly string[], changed: string | readonly string[]): Change {
  const shorter = Math.min(base.length, changed.length);
  let from = 0;
  while (from < shorter && base[from] === changed[from]) from++;
  let rest = 0;
  while (rest < shorter - from && base.at(-1 - rest) === changed.at(-1 - rest)) rest++;
  return { from, to: base.length - rest, end: changed.length - rest };
}

export const wordsOf = (text: string): readonly string[] => text.match(WORDS) ?? [];

/** The text with what two people have changed in it at once; null when they did so in the same word. */
export function mergeTexts(base: string, own: string, other: string): string | null {
  const words = wordsOf(base);
  const changeTo = (text: string) => {
    const { from, to, end } = changeOf(words, wordsOf(text));
    const added = wordsOf(text).slice(from, end).join('');
    return { from, to, added, addsLine: Number(added.includes('\n')) };
  };
  const [mine, theirs] = [changeTo(own), changeTo(other)];
  // At the same place, a text that goes on in a new line stands last, or else the other one's, to leave the cursor where it is.
  const isFirst = mine.from - theirs.from || mine.to - theirs.to || mine.addsLine - theirs.addsLine;
  const [first, last] = isFirst <= 0 ? [mine, theirs] : [theirs, mine];
  const isSamePlace = first.from === last.to;
  if (first.to > last.from || (isSamePlace && first.added === last.added)) return null;
  const between = isSamePlace ? gapBefore(last.added) : words.slice(first.to, last.from).join('');
  return [...words.slice(0, first.from), first.added, between, last.added, ...words.slice(last.to)].join('');
}
