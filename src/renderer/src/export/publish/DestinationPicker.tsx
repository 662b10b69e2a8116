import type { DestinationOption, PublishTarget } from '@shared/publish';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { SearchField } from '@/components/ui/SearchField';
import { PickList, PickMessage, PickRow } from './PickList';
import { useAnswer } from './useAnswer';

function searchStatus(query: string, loading: boolean, count: number): string {
  if (loading) return 'Searching…';
  if (query.length < 2 && !/^[1-9]$/.test(query)) return 'Search by name (2+ letters) or exact ID.';
  return count === 50 ? 'First 50 matches. Refine your search.' : `${count} matches`;
}

interface DestinationPickerProps {
  target: PublishTarget;
  onPick: (option: DestinationOption) => void;
}

/** Searches a target for pages, or NinjaOne for organizations. */
export function DestinationPicker({ target, onPick }: DestinationPickerProps) {
  const [query, setQuery] = useState('');
  const [refreshes, setRefreshes] = useState(0);
  const ask = () => api.publish.destinations(target, query, refreshes > 0);
  const { value: results, error, loading } = useAnswer(ask, [target, query, refreshes], 300);
  const ninja = target === 'ninjaone';
  const placeholder = ninja ? 'Search organizations' : 'Search pages';

  return (
    <div className="pick-panel">
      <SearchField
        aria-label={placeholder}
        placeholder={placeholder}
        value={query}
        onChange={(event) => {
          setQuery(event.target.value);
          setRefreshes(0);
        }}
      />
      {ninja && (
        <div className="pick-bar">
          <small role="status">{searchStatus(query.trim(), loading, results?.length ?? 0)}</small>
          <Button variant="ghost" disabled={loading} onClick={() => setRefreshes(refreshes + 1)}>
            Refresh
          </Button>
        </div>
      )}
      {error && (
        <Notice tone="error" role="alert">
          {error}
        </Notice>
      )}
      <PickList label={ninja ? 'Organizations' : 'Pages'}>
        {loading && <PickMessage busy />}
        {results?.map((option) => (
          <PickRow
            key={option.id}
            title={option.title}
            detail={option.detail}
            onClick={() => onPick(option)}
          />
        ))}
        {results?.length === 0 && (
          <PickMessage>
            Nothing found.
            {target === 'notion' && ' Share pages with your integration in Notion to see them here.'}
          </PickMessage>
        )}
      </PickList>
    </div>
  );
}
