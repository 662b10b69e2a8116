/** Shorter words would be taken for others. */
const SHORTEST_MISREAD = 5;

const wordsOf = (text: string) =>
  text
    .normalize('NFC')
    .toLowerCase()
    .match(/[\p{L}\p{N}]+/gu) ?? [];

/** Recognition with English data knows no marked letters. */
function plain(word: string): string {
  const letters = /^[a-z\d]*$/.test(word) ? word : word.normalize('NFKD').replace(/\p{M}/gu, '');
  return letters.replaceAll('ii', 'u').replaceAll('ß', 'ss');
}

/** The words of recognised text, to look names up in. */
export const recognisedWords = (text: string) => wordsOf(text).map(plain);

/** Answers whether names stand among recognised words. Marked letters may have been misread. */
export function inSight(words: readonly string[]): (name: string) => boolean {
  const text = ` ${words.join(' ')} `;
  return (name) => {
    const marked = wordsOf(name);
    const own = marked.map(plain);
    if (own.length === 0 || text.includes(` ${own.join(' ')} `)) return true;
    const isReadAs = (read: string | undefined, place: number) =>
      read === own[place] || (own[place] !== marked[place] && isOneLetterOff(own[place]!, read ?? ''));
    return (
      own.some((word, place) => word !== marked[place]) &&
      words.some((_, start) => own.every((_, place) => isReadAs(words[start + place], place)))
    );
  };
}

function isOneLetterOff(word: string, read: string): boolean {
  const [shorter, longer] = word.length < read.length ? [word, read] : [read, word];
  if (shorter.length < SHORTEST_MISREAD || longer.length > shorter.length + 1) return false;
  let start = 0;
  while (start < shorter.length && word[start] === read[start]) start += 1;
  let end = 0;
  while (end < shorter.length - start && word.at(-1 - end) === read.at(-1 - end)) end += 1;
  return start + end >= longer.length - 1;
}
