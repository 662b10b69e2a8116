import type { TemplateSection } from '@shared/export/template';
import { SECTION_LABELS } from '@shared/export/template/parts';
import { ArrowDown, ArrowUp, GripVertical, SeparatorHorizontal } from 'lucide-react';
import { type DragEvent, useState } from 'react';
import { Checkbox } from '@/components/ui/Checkbox';
import { IconButton } from '@/components/ui/IconButton';
import { tooltip } from '@/components/ui/tooltip';
import { Group, Note, TextBox } from '../controls';
import { moveItem } from '../moveItem';

interface SectionsPanelProps {
  sections: TemplateSection[];
  set: (sections: TemplateSection[]) => void;
}

export function SectionsPanel({ sections, set }: SectionsPanelProps) {
  const [drag, setDrag] = useState<{ from: number; over: number } | null>(null);
  const move = (from: number, to: number) => {
    if (to !== from) set(moveItem(sections, from, to));
  };

  const dragging = (index: number, kind: string) => ({
    draggable: true,
    'data-dragged': drag?.from === index,
    'data-target': drag?.over === index && drag.from !== index,
    onDragStart(event: DragEvent) {
      // Text dragged out of the heading box is not the row.
      if (event.target !== event.currentTarget) return;
      event.dataTransfer.effectAllowed = 'move';
      event.dataTransfer.setData('text/plain', kind);
      setDrag({ from: index, over: index });
    },
    onDragOver(event: DragEvent) {
      if (!drag) return;
      event.preventDefault();
      if (drag.over !== index) setDrag({ ...drag, over: index });
    },
    onDrop(event: DragEvent) {
      if (!drag) return;
      event.preventDefault();
      move(drag.from, index);
      setDrag(null);
    },
    onDragEnd: () => setDrag(null),
  });

  return (
    <Group title="Sections">
      <Note>
        Drag to reorder. Text sections (purpose, scope…) come from Document info and only print when filled
        in.
      </Note>
      <ol aria-label="Sections" className="panel-sections">
        {sections.map(({ kind, enabled, title, newPage }, index) => {
          const name = SECTION_LABELS[kind];
          const change = (patch: Partial<TemplateSection>) =>
            set(sections.with(index, { ...sections[index]!, ...patch }));
          return (
            <li key={kind} data-off={!enabled} {...dragging(index, kind)}>
              <GripVertical aria-hidden="true" />
              <Checkbox
                aria-label={`Include ${name}`}
                checked={enabled}
                disabled={kind === 'steps'}
                onChange={(enabled) => change({ enabled })}
              />
              <TextBox label={`${name} heading`} value={title} onChange={(title) => change({ title })} />
              <IconButton
                label={`${name} starts on a new page`}
                {...tooltip('Start on a new page')}
                className="designer-toggle"
                aria-pressed={newPage}
                onClick={() => change({ newPage: !newPage })}
              >
                <SeparatorHorizontal />
              </IconButton>
              <IconButton
                label={`Move ${name} up`}
                disabled={index === 0}
                onClick={() => move(index, index - 1)}
              >
                <ArrowUp />
              </IconButton>
              <IconButton
                label={`Move ${name} down`}
                disabled={index === sections.length - 1}
                onClick={() => move(index, index + 1)}
              >
                <ArrowDown />
              </IconButton>
            </li>
          );
        })}
      </ol>
    </Group>
  );
}
