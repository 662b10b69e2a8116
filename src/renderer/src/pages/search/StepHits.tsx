import type { StepHit } from '@shared/search';
import { BookOpen, ScanText } from 'lucide-react';
import { StepThumbnail } from '@/components/stepImage/StepThumbnail';
import { plural } from '@/lib/format';
import { goTo, routes } from '@/lib/routes';
import { Highlighted } from './Highlighted';
import { markWords } from './markWords';

/** The hits of one guide. */
type Group = [StepHit, ...StepHit[]];

/** The guides stand in the order of their best hits. */
export function groupByGuide(hits: readonly StepHit[]): Group[] {
  const groups = new Map<string, Group>();
  for (const hit of hits) {
    const group = groups.get(hit.guideId);
    if (group) group.push(hit);
    else groups.set(hit.guideId, [hit]);
  }
  return [...groups.values()];
}

export function StepHits({ hits, query }: { hits: Group; query: string }) {
  const { guideTitle } = hits[0];
  return (
    <section aria-label={`Steps in ${guideTitle}`} className="search-group">
      <h2>
        <BookOpen aria-hidden="true" size={14} />
        <span dir="auto" className="search-group-title">
          {guideTitle}
        </span>
        <span className="search-group-count">{plural(hits.length, 'step')}</span>
      </h2>
      {hits.map((hit) => (
        <button
          key={hit.stepId}
          type="button"
          className="search-hit"
          onClick={() => goTo(routes.guide(hit.guideId, { step: hit.stepId }))}
        >
          <StepThumbnail picture={hit.picture} className="search-picture" />
          <span className="search-hit-text">
            <span className="search-hit-title">
              <Highlighted text={markWords(hit.title || 'Untitled step', query)} />
            </span>
            {hit.snippet && (
              <span className="search-snippet">
                <Highlighted text={hit.snippet} />
              </span>
            )}
            {hit.inScreenshot && (
              <span className="search-in-screenshot">
                <ScanText aria-hidden="true" size={12} />
                Found in the screenshot
              </span>
            )}
          </span>
        </button>
      ))}
    </section>
  );
}
