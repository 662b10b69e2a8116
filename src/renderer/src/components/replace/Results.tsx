import { useCallback, useState } from 'react';
import { plural } from '@/lib/format';
import { Spinner } from '../ui/Spinner';
import { GuideMatches, type GuideMatchesProps } from './GuideMatches';
import type { Search } from './useMatches';

/** The keys of the unticked matches by guide id, so that a tick renders only its own guide again. */
export type Unticked = ReadonlyMap<string, ReadonlySet<string>>;

interface ResultsProps extends Pick<GuideMatchesProps, 'onUntick'> {
  search: Search;
  /** Nothing to find was typed yet. */
  blank: boolean;
  everywhere: boolean;
  unticked: Unticked;
}

export function Results({ search, blank, everywhere, unticked, onUntick }: ResultsProps) {
  const { results, error, searching } = search;
  const inCopies = results?.inCopies ?? 0;
  // Kept here, so that a guide stays collapsed when a search drops it and a later one brings it back.
  const [collapsed, setCollapsed] = useState<string[]>([]);
  const toggle = useCallback(
    (id: string) =>
      setCollapsed((ids) => (ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id])),
    [],
  );

  function content() {
    if (error) return <p className="replace-message replace-error">{error}</p>;
    if (blank) {
      return (
        <p className="replace-message">
          Looks in guide titles, introductions, step titles and descriptions, callouts, choices, alt text and
          text drawn on screenshots.
        </p>
      );
    }
    if (!results) {
      return (
        <p className="replace-message">
          <Spinner /> Searching…
        </p>
      );
    }
    if (results.guides.length === 0) {
      return <p className="replace-message">{inCopies > 0 ? 'Not found' : 'Not found.'}</p>;
    }
    return (
      <ul aria-label="Matches">
        {results.guides.map((guide) => (
          <GuideMatches
            key={guide.guideId}
            guide={guide}
            expanded={!collapsed.includes(guide.guideId)}
            unticked={unticked.get(guide.guideId)}
            onToggle={toggle}
            onUntick={onUntick}
          />
        ))}
      </ul>
    );
  }

  return (
    <div aria-live="polite" aria-busy={searching} className="replace-results">
      <div className="replace-list">{content()}</div>
      {inCopies > 0 && (
        <p className="replace-copies">
          Also {plural(inCopies, 'time')} in copies of reusable steps: they change when their set does
          {everywhere ? ' (listed above)' : '; look in all guides to include the sets'}.
        </p>
      )}
    </div>
  );
}
