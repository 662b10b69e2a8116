import type { ReplaceQuery, ReplaceResults, ReplaceScope } from '@shared/replace';
import { useEffect, useState } from 'react';
import { errorMessage } from '@/lib/errorMessage';

const DEBOUNCE_MS = 250;

export interface Search {
  /** Those of the last answer stay while the next search is pending. */
  results: ReplaceResults | null;
  error: string;
  searching: boolean;
}

const IDLE: Search = { results: null, error: '', searching: false };

/** Searches as the person types. Only the answer to the latest search is used. */
export function useMatches(query: ReplaceQuery, scope: ReplaceScope, replacement: string): Search {
  const [search, setSearch] = useState(IDLE);
  useEffect(() => {
    if (!query.find.trim()) return setSearch(({ error }) => ({ ...IDLE, error }));
    setSearch((last) => ({ ...last, searching: true }));
    let latest = true;
    const timer = setTimeout(async () => {
      const answer = await api.replace.find(query, scope, replacement).then(
        (results) => ({ results }),
        (error) => ({ error: errorMessage(error) }),
      );
      if (latest) setSearch({ ...IDLE, ...answer });
    }, DEBOUNCE_MS);
    return () => {
      latest = false;
      clearTimeout(timer);
    };
  }, [query, scope, replacement]);
  return search;
}
