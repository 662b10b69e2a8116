import { Search, SearchX } from 'lucide-react';
import { EmptyMessage } from '@/components/ui/EmptyMessage';
import { SearchField } from '@/components/ui/SearchField';
import { plural } from '@/lib/format';
import { GuideHits } from './search/GuideHits';
import { groupByGuide, StepHits } from './search/StepHits';
import { useSearch } from './search/useSearch';
import './search/search.css';

/** Searches every guide: titles, texts, tags and the words in screenshots. */
export function SearchPage() {
  const { field, text, setText, results, error } = useSearch();
  const total = results && results.guides.length + results.steps.length;
  return (
    <>
      <header className="search-header">
        <h1>Search</h1>
        <SearchField
          ref={field}
          className="search-query"
          aria-label="Search everything"
          placeholder="Search steps, descriptions, tags and text inside screenshots…"
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
        <span role="status" className="search-total">
          {total !== null && plural(total, 'result')}
        </span>
      </header>
      <div className="search-body">
        {error && (
          <p role="alert" className="search-error">
            {error}
          </p>
        )}
        {!results && !error && (
          <EmptyMessage
            icon={<Search size={20} />}
            title="Type to search every guide, including the words visible in screenshots."
          />
        )}
        {results && total === 0 && (
          <EmptyMessage icon={<SearchX size={20} />} title={`Nothing matches “${results.query}”.`} />
        )}
        {results && <GuideHits hits={results.guides} query={results.query} />}
        {results &&
          groupByGuide(results.steps).map((hits) => (
            <StepHits key={hits[0].guideId} hits={hits} query={results.query} />
          ))}
      </div>
    </>
  );
}
