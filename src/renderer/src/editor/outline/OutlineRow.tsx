import type { Step } from '@shared/records';
import type { OutlineItem } from '@shared/steptree';
import { EyeOff } from 'lucide-react';
import { type DragEvent, type MouseEvent, memo, useState } from 'react';
import { labelDrag } from '@/components/ui/dragLabel';
import { TreeToggle } from '@/components/ui/TreeToggle';
import { DRAG_TYPE, hasType } from '@/lib/dragTypes';
import { plural } from '@/lib/format';
import { revealStep } from '../revealStep';
import { useEditor } from '../store';
import { type DropZone, dropZone } from './rows';

interface OutlineRowProps {
  item: OutlineItem;
  step: Step;
  selected: boolean;
  /** Undefined for a step without substeps. */
  expanded: boolean | undefined;
  /** Whether Tab leads here. */
  entry: boolean;
  onToggle: (id: string) => void;
  onDrop: (event: DragEvent, target: { kind: DropZone; id: string }) => void;
}

const INDENT = 16;

export const OutlineRow = memo(function OutlineRow({
  item: { id, depth, number },
  step: { title, skipped, status },
  selected,
  expanded,
  entry,
  onToggle,
  onDrop,
}: OutlineRowProps) {
  const [zone, setZone] = useState<DropZone | null>(null);
  const name = title || 'Untitled step';

  const select = ({ shiftKey, ctrlKey, metaKey }: MouseEvent) => {
    useEditor.getState().select(id, shiftKey ? 'range' : ctrlKey || metaKey ? 'toggle' : 'single');
    revealStep(id);
  };
  const drag = ({ dataTransfer }: DragEvent) => {
    const dragged = selected ? useEditor.getState().selected : [id];
    dataTransfer.setData(DRAG_TYPE, JSON.stringify(dragged));
    dataTransfer.effectAllowed = 'move';
    labelDrag(dataTransfer, dragged.length > 1 ? plural(dragged.length, 'step') : name);
  };
  const welcome = (event: DragEvent) => {
    if (!hasType(event, DRAG_TYPE)) return;
    event.preventDefault();
    const { top, height } = event.currentTarget.getBoundingClientRect();
    setZone(dropZone((event.clientY - top) / height));
  };

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the tree has the keys
    <div
      role="treeitem"
      aria-label={number ? `Step ${number}: ${name}` : `Text: ${name}`}
      aria-level={depth + 1}
      aria-selected={selected}
      aria-expanded={expanded}
      tabIndex={entry ? 0 : -1}
      data-outline-row={id}
      data-zone={zone ?? undefined}
      className={skipped ? 'outline-row outline-row-skipped' : 'outline-row'}
      style={{ paddingLeft: 6 + depth * INDENT }}
      draggable
      onClick={select}
      onDragStart={drag}
      onDragEnter={welcome}
      onDragOver={welcome}
      onDragLeave={({ currentTarget, relatedTarget }) => {
        if (!currentTarget.contains(relatedTarget as Node | null)) setZone(null);
      }}
      onDrop={(event) => {
        setZone(null);
        onDrop(event, { kind: zone ?? 'after', id });
      }}
    >
      <TreeToggle
        content="substeps"
        expanded={expanded}
        onToggle={() => onToggle(id)}
        // The row keeps the focus, and with it the keys.
        onMouseDown={(event) => event.preventDefault()}
      />
      <span className="outline-number">{number || '¶'}</span>{' '}
      <span className={title ? 'outline-title' : 'outline-title outline-untitled'}>{name}</span>
      {skipped && (
        <EyeOff role="img" aria-label="Skipped in export" data-tooltip="Skipped in export" size={14} />
      )}
      {status !== 'none' && (
        <span role="img" aria-label={status} className={`outline-status outline-status-${status}`} />
      )}
    </div>
  );
});
