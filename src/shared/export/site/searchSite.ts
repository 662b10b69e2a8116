import type { SiteSearchEntry } from './searchIndex';

interface SiteSearchHit {
  entry: SiteSearchEntry;
  score: number;
  /** The step to jump to, when the title does not explain the hit. */
  step: SiteSearchEntry['s'][number] | null;
}

/**
 * The best 12 guides in which every word of the query begins a word. In scripts without blanks it may stand anywhere.
 * The site's script carries this function's source, so it must use nothing from outside its own body.
 */
export function searchSite(index: readonly SiteSearchEntry[], query: string): SiteSearchHit[] {
  const fold = (text: string) =>
    text
      .toLowerCase()
      .normalize('NFKD')
      .replace(/[\u0300-\u036f]/g, '');
  const letter = '[\\p{L}\\p{M}\\p{N}]';
  const unspaced = `(?=${letter})[${['Han', 'Hira', 'Kana', 'Thai', 'Laoo', 'Khmr', 'Mymr']
    .map((script) => `\\p{scx=${script}}`)
    .join('')}]`;
  const insideWord = new RegExp(`(?!${unspaced})${letter}$`, 'u');
  const startsAnywhere = new RegExp(`^${unspaced}`, 'u');
  const matches = (text: string, word: string) => {
    for (let at = text.indexOf(word); at >= 0; at = text.indexOf(word, at + 1))
      if (startsAnywhere.test(word) || !insideWord.test(text.slice(Math.max(0, at - 2), at))) return true;
    return false;
  };
  const words = fold(query).match(new RegExp(`(?:${unspaced})+|(?:(?!${unspaced})${letter})+`, 'gu'));
  if (!words) return [];

  const hits = index.flatMap((entry) => {
    const [title, category, text] = [fold(entry.t), fold(entry.c), fold(entry.x)];
    const steps = entry.s.map(([stepTitle]) => fold(stepTitle));
    let score = 0;
    let best: SiteSearchHit['step'] = null;
    for (const word of words) {
      const step = entry.s[steps.findIndex((stepTitle) => matches(stepTitle, word))];
      const weight =
        (matches(title, word) ? 10 : 0) +
        (step ? 4 : 0) +
        (matches(category, word) ? 3 : 0) +
        (matches(text, word) ? 1 : 0);
      if (weight === 0) return [];
      score += weight;
      best ??= step ?? null;
    }
    return [{ entry, score, step: matches(title, words[0]) ? null : best }];
  });
  return hits.sort((a, b) => b.score - a.score || a.entry.t.localeCompare(b.entry.t)).slice(0, 12);
}
