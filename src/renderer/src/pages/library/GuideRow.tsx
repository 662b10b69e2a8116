import type { GuideSummary } from '@shared/records';
import { Ellipsis, Star } from 'lucide-react';
import { type DragEvent, type MouseEvent, memo } from 'react';
import { Checkbox } from '@/components/ui/Checkbox';
import { labelDrag } from '@/components/ui/dragLabel';
import { IconButton } from '@/components/ui/IconButton';
import { Menu } from '@/components/ui/Menu';
import { copyAndTell } from '@/export/clipboard/copyAndTell';
import { GUIDE_DRAG_TYPE } from '@/lib/dragTypes';
import { formatDate, plural } from '@/lib/format';
import { libraryActions } from '@/lib/libraryActions';
import { goTo, routes } from '@/lib/routes';
import { useLibrary } from '@/stores/library';
import { useSettings } from '@/stores/settings';
import { GuideMarks } from './GuideMarks';

interface GuideRowProps {
  guide: GuideSummary;
  /** In the whole list, from 0. */
  place: number;
  onTags: (guideIds: string[]) => void;
}

export const GuideRow = memo(function GuideRow({ guide, place, onTags }: GuideRowProps) {
  const { id, title, isFavorite } = guide;
  const selected = useLibrary((library) => library.selected.includes(id));
  const dateFormat = useSettings(({ settings }) => settings.general.dateFormat);
  const open = () => goTo(routes.guide(id));

  const onDragStart = ({ dataTransfer }: DragEvent) => {
    // A ticked guide takes the other ticked ones along.
    const dragged = selected ? useLibrary.getState().selected : [id];
    dataTransfer.setData(GUIDE_DRAG_TYPE, JSON.stringify(dragged));
    dataTransfer.effectAllowed = 'move';
    labelDrag(dataTransfer, dragged.length > 1 ? plural(dragged.length, 'guide') : title);
  };
  const onDoubleClick = (event: MouseEvent<HTMLElement>) => {
    const onControl = (event.target as Element).closest('button, label');
    if (!onControl) open();
  };

  return (
    <tr
      className="guide-row"
      aria-rowindex={place + 2}
      data-selected={selected || undefined}
      draggable
      onDragStart={onDragStart}
      onDoubleClick={onDoubleClick}
    >
      <td className="guide-tick">
        <Checkbox
          aria-label={`Select ${title}`}
          checked={selected}
          onChange={() => useLibrary.getState().toggleSelected(id)}
        />
      </td>
      <td className="guide-star">
        <IconButton
          label={isFavorite ? 'Remove from favorites' : 'Add to favorites'}
          className={isFavorite ? 'star star-on' : 'star'}
          onClick={() => libraryActions.setFavorite([id], !isFavorite)}
        >
          <Star />
        </IconButton>
      </td>
      <td className="guide-title">
        <button type="button" dir="auto" className="guide-open" onClick={open}>
          {title}
        </button>
        <GuideMarks guide={guide} dateFormat={dateFormat} />
      </td>
      <td className="guide-steps">{guide.stepCount}</td>
      <td className="guide-time">{formatDate(guide.createdAt, dateFormat)}</td>
      <td className="guide-time">{formatDate(guide.updatedAt, dateFormat)}</td>
      <td className="guide-actions">
        <Menu
          label="Guide actions"
          trigger={<Ellipsis />}
          items={[
            { label: 'Rename', onSelect: () => libraryActions.renameGuide(guide) },
            { label: 'Make a copy', onSelect: () => libraryActions.duplicateGuide(guide) },
            { label: 'Copy to clipboard', onSelect: () => copyAndTell(id, 'rich') },
            { label: 'Move to folder…', onSelect: () => libraryActions.moveGuides([id]) },
            { label: 'Edit tags…', onSelect: () => onTags([id]) },
            {
              label: 'Keep off websites',
              checked: guide.settings.keepOffSites,
              onSelect: () => libraryActions.toggleGuideKeepOffSites(guide),
            },
            { label: 'Delete', danger: true, onSelect: () => libraryActions.deleteGuides([guide]) },
          ]}
        />
      </td>
    </tr>
  );
});
