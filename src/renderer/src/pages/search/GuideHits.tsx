import { type GuideHit, highlightParts } from '@shared/search';
import { BookOpen } from 'lucide-react';
import { goTo, routes } from '@/lib/routes';
import { Highlighted } from './Highlighted';
import { markWords } from './markWords';

const plain = (snippet: string) =>
  highlightParts(snippet)
    .map(({ text }) => text)
    .join('');

/** Guides whose own title, description or tags match. */
export function GuideHits({ hits, query }: { hits: GuideHit[]; query: string }) {
  if (!hits.length) return null;
  return (
    <section aria-label="Guides" className="search-group">
      <h2>Guides</h2>
      {hits.map(({ guideId, title, snippet }) => (
        <button
          key={guideId}
          type="button"
          className="search-hit"
          onClick={() => goTo(routes.guide(guideId))}
        >
          <BookOpen aria-hidden="true" />
          <span className="search-hit-text">
            <span className="search-hit-title">
              <Highlighted text={markWords(title, query)} />
            </span>
            {snippet && !plain(snippet).startsWith(title) && (
              <span className="search-snippet">
                <Highlighted text={snippet} />
              </span>
            )}
          </span>
        </button>
      ))}
    </section>
  );
}
