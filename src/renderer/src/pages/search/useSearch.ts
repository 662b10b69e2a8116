import type { SearchResults } from '@shared/search';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useNavigationType, useSearchParams } from 'react-router';
import { errorMessage } from '@/lib/errorMessage';

const PAUSE_MS = 150;

/** The text in `field`, kept in the route's `q`, and what the last search for it found. */
export function useSearch() {
  const [params, setParams] = useSearchParams();
  const address = params.get('q') ?? '';
  const navigation = useNavigationType();
  const [text, setText] = useState(address);
  const [results, setResults] = useState<SearchResults | null>(null);
  const [error, setError] = useState<string | null>(null);
  const field = useRef<HTMLInputElement>(null);

  useEffect(() => {
    // The page itself only replaces the address: this one was asked for, maybe while the page shows.
    if (navigation !== 'POP') return;
    setText(address);
    field.current?.focus();
  }, [navigation, address]);

  const take = useEffectEvent((answer: SearchResults) => {
    // The field may have been emptied meanwhile.
    if (text.trim()) setResults(answer);
    setError(null);
  });
  const search = useEffectEvent(async () => {
    const query = text.trim();
    setParams(query ? { q: query } : {}, { replace: true });
    if (!query) return setResults(null);
    try {
      take(await api.search.query(query));
    } catch (failure) {
      setError(errorMessage(failure));
    }
  });
  useEffect(() => {
    const timer = setTimeout(search, PAUSE_MS);
    return () => clearTimeout(timer);
  }, [text]);

  return { field, text, setText, results, error };
}
