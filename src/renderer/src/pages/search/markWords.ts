import { escapeRegExp } from '@shared/escapeRegExp';
import { HIT_END, HIT_START } from '@shared/search';

/** Marks, as the search's snippets are marked, where a word of the query begins a word of the text. */
export function markWords(text: string, query: string): string {
  const words = query
    .split(/\s+/)
    .filter((word) => word)
    .map(escapeRegExp);
  if (!words.length) return text;
  return text.replace(new RegExp(`\\b(?:${words.join('|')})`, 'gi'), `${HIT_START}$&${HIT_END}`);
}
