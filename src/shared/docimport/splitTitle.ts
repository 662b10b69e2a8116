import { cleanText } from './text';

export const TITLE_MAX = 90;

const FIRST_SENTENCE = /^(.{3,140}?[.!?]) (.*)$/;
const LOOSE_WORDS = /(?: (?:a|an|and|at|by|for|from|in|into|of|on|or|the|to|with))+$/i;

/** A step's title from a line of any length, and what is left for its description. */
export function splitTitle(line: string): { title: string; rest: string } {
  const whole = cleanText(line);
  // The lookbehind keeps long runs of dots from taking quadratic time.
  const text = whole.replace(/(?<![.:])[.:]+$/, '');
  if (text.length <= TITLE_MAX) return { title: text, rest: '' };
  const sentence = FIRST_SENTENCE.exec(text);
  if (sentence) return { title: sentence[1]!.replace(/\.$/, ''), rest: sentence[2]! };
  const cut = text
    .slice(0, TITLE_MAX)
    .replace(/ \S*$|[\ud800-\udbff]$/, '')
    .replace(LOOSE_WORDS, '')
    .replace(/[,;:]$/, '');
  return { title: `${cut}…`, rest: whole };
}
