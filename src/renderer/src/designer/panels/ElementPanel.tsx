import type { CoverElement, DocumentTemplate } from '@shared/export/template';
import { Copy, Trash2 } from 'lucide-react';
import type { RefObject } from 'react';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { Check, Color, Group, Note, Num, optionsOf, Row } from '../controls';
import type { Direction } from '../studio/designStore';
import { ElementFields } from './ElementFields';

const TITLES = { text: 'Text', image: 'Image', shape: 'Shape', line: 'Line', table: 'Document table' };
const BOX = [
  { field: 'x', label: 'Left', min: -50, max: 150 },
  { field: 'y', label: 'Top', min: -50, max: 150 },
  { field: 'w', label: 'Width', min: 0, max: 200 },
  { field: 'h', label: 'Height', min: 0, max: 200 },
] as const;
const ORDERS = optionsOf({ front: 'Bring to front', up: 'Forward', down: 'Backward', back: 'Send to back' });

interface ElementPanelProps {
  t: DocumentTemplate;
  element: CoverElement | undefined;
  setCover: (patch: Partial<DocumentTemplate['cover']>) => void;
  update: (patch: Partial<CoverElement>) => void;
  remove: () => void;
  duplicate: () => void;
  reorder: (dir: Direction) => void;
  textRef: RefObject<HTMLTextAreaElement | null>;
}

/** The selected cover element's settings, or the cover's own while there is none. */
export function ElementPanel(props: ElementPanelProps) {
  const { element, update, remove, duplicate, reorder, textRef } = props;
  if (!element) return <CoverFields {...props} />;
  const actions = (
    <span className="designer-inline">
      <IconButton label="Duplicate element" onClick={duplicate}>
        <Copy />
      </IconButton>
      <IconButton label="Delete element" onClick={remove}>
        <Trash2 />
      </IconButton>
    </span>
  );
  return (
    <>
      <Group title={TITLES[element.kind]} aside={actions}>
        <ElementFields key={element.id} element={element} update={update} textRef={textRef} />
      </Group>
      <Group title="Position">
        <div className="panel-columns">
          {BOX.filter(({ field }) => field !== 'h' || element.kind !== 'line').map(
            ({ field, label, ...range }) => (
              <Row key={field} label={label}>
                <Num
                  label={`Element ${label.toLowerCase()}`}
                  value={element[field]}
                  {...range}
                  step={0.5}
                  unit="%"
                  onChange={(value) => update({ [field]: value })}
                />
              </Row>
            ),
          )}
        </div>
        <div className="panel-buttons">
          {ORDERS.map(({ value, label }) => (
            <Button key={value} className="designer-button" onClick={() => reorder(value)}>
              {label}
            </Button>
          ))}
          <Button className="designer-button" onClick={() => update({ x: (100 - element.w) / 2 })}>
            Center on page
          </Button>
        </div>
      </Group>
    </>
  );
}

function CoverFields({ t: { cover }, setCover }: Pick<ElementPanelProps, 't' | 'setCover'>) {
  return (
    <>
      <Group title="Cover page">
        <Check
          label="Include a cover page"
          checked={cover.enabled}
          onChange={(enabled) => setCover({ enabled })}
        />
        <Row label="Background">
          <Color
            label="Cover background"
            value={cover.background}
            allowNone
            onChange={(background) => setCover({ background })}
          />
        </Row>
        <Check
          label="Page border and watermark"
          checked={cover.pageBorder}
          onChange={(pageBorder) => setCover({ pageBorder })}
        />
      </Group>
      <Note>
        Add text, pictures, shapes and the document table with the toolbar, then drag them into place. Select
        an element to change it.
      </Note>
    </>
  );
}
