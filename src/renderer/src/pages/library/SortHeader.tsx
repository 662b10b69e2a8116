import type { GuideSortKey, SortDirection } from '@shared/library';
import { ArrowDown, ArrowUp } from 'lucide-react';
import { useLibrary } from '@/stores/library';

const SORT_LABELS: Record<GuideSortKey, string> = {
  title: 'Title',
  createdAt: 'Created',
  updatedAt: 'Updated',
};
/** How a column sorts at first. */
const FIRST: Record<GuideSortKey, SortDirection> = { title: 'asc', createdAt: 'desc', updatedAt: 'desc' };

interface SortHeaderProps {
  column: GuideSortKey;
  className: string;
}

/** Sorts by its column; pressed again, the other way round. */
export function SortHeader({ column, className }: SortHeaderProps) {
  const { sortBy, sortDir, setSort } = useLibrary();
  const active = sortBy === column;
  const ascending = sortDir === 'asc';
  const Arrow = ascending ? ArrowUp : ArrowDown;
  const turned = ascending ? 'desc' : 'asc';
  return (
    <th aria-sort={active ? (ascending ? 'ascending' : 'descending') : 'none'} className={className}>
      <button
        type="button"
        className="sort-header"
        onClick={() => setSort(column, active ? turned : FIRST[column])}
      >
        {SORT_LABELS[column]}
        {active && <Arrow aria-hidden="true" size={13} />}
      </button>
    </th>
  );
}
