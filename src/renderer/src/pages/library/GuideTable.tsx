import { useLayoutEffect } from 'react';
import { Checkbox } from '@/components/ui/Checkbox';
import { useLibrary } from '@/stores/library';
import { GuideRow } from './GuideRow';
import { SortHeader } from './SortHeader';
import { useRowWindow } from './useRowWindow';
import './guideTable.css';

/** As in the style sheet. */
const ROW_HEIGHT = 48;

/** The list that was shown last and how far it was scrolled: people come back to it from a guide. */
const left = { list: [] as unknown[], top: 0 };

/** The guides of the view. Only the rows near the shown ones are drawn. */
export function GuideTable({ onTags }: { onTags: (guideIds: string[]) => void }) {
  const { view, search, sortBy, sortDir, guides, selected, setSelected } = useLibrary();
  const { scroller, start, end, above, below } = useRowWindow(guides.length, ROW_HEIGHT);
  const all = guides.length > 0 && selected.length === guides.length;

  // Another list begins at its top.
  useLayoutEffect(() => {
    const list = [view, search, sortBy, sortDir];
    const element = scroller.ref.current;
    const same = list.every((part, at) => part === left.list[at]);
    element?.scrollTo({ top: same ? left.top : 0 });
    return () => {
      Object.assign(left, { list, top: element?.scrollTop });
    };
  }, [view, search, sortBy, sortDir]);

  return (
    <div className="guide-list" {...scroller}>
      <table className="guide-table" aria-rowcount={guides.length + 1}>
        <thead>
          <tr>
            <th className="guide-tick">
              <Checkbox
                aria-label="Select all guides"
                checked={all}
                mixed={!all && selected.length > 0}
                onChange={() => setSelected(all ? [] : guides.map(({ id }) => id))}
              />
            </th>
            <td className="guide-star" />
            <SortHeader column="title" className="guide-title" />
            <th className="guide-steps">Steps</th>
            <SortHeader column="createdAt" className="guide-time" />
            <SortHeader column="updatedAt" className="guide-time" />
            <td className="guide-actions" />
          </tr>
        </thead>
        <tbody>
          <Gap height={above} />
          {guides.slice(start, end).map((guide, place) => (
            <GuideRow key={guide.id} guide={guide} place={start + place} onTags={onTags} />
          ))}
          <Gap height={below} />
        </tbody>
      </table>
    </div>
  );
}

/** Holds the place of rows that are not drawn. */
function Gap({ height }: { height: number }) {
  // biome-ignore lint/a11y/noAriaHiddenOnFocusable: a row without cells takes no focus
  return height > 0 && <tr aria-hidden="true" style={{ height }} />;
}
