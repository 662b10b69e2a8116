import type { SiteSearchEntry } from './searchIndex';

interface SiteSearchHit {
  entry: SiteSearchEntry;
  score: number;
  /** The step to jump to, when the title does not explain the hit. */
  step: SiteSearchEntry['s'][number] | null;
}

/**
 * The best 12 guides in which every word of the query begins a word.
 * The site's script carries this function's source, so it must use nothing from outside its own body.
 */
export function searchSite(index: readonly SiteSearchEntry[], query: string): SiteSearchHit[] {
  const fold = (text: string) =>
    text
      .toLowerCase()
      .normalize('NFKD')
      .replace(/[\u0300-\u036f]/g, '');
  const matches = (text: string, word: string) => {
    for (let at = text.indexOf(word); at >= 0; at = text.indexOf(word, at + 1))
      if (!/[a-z0-9]/.test(text.charAt(at - 1))) return true;
    return false;
  };
  const words = fold(query).match(/[a-z0-9]+/g);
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
