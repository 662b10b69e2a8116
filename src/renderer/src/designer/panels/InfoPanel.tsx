import type { SopInfo } from '@shared/export/sop';
import { Plus, X } from 'lucide-react';
import { useRef } from 'react';
import { IconButton } from '@/components/ui/IconButton';
import { Captioned, Group, Note, Row, TextBox, TextLines } from '../controls';

const CONTROL_FIELDS = [
  ['docNumber', 'Document number', 'SOP-001'],
  ['revision', 'Revision', '1.0'],
  ['effectiveDate', 'Effective date', undefined],
  ['department', 'Department', undefined],
  ['owner', 'Owner', undefined],
  ['approver', 'Approver', undefined],
] as const;

const TEXT_SECTIONS = [
  ['purpose', 'Purpose', 'Why this procedure exists.'],
  ['scope', 'Scope', 'Who and what it covers. Start lines with "- " for bullets.'],
  ['responsibilities', 'Responsibilities', 'Who does what.'],
  ['definitions', 'Definitions', 'Terms and abbreviations.'],
  ['prerequisites', 'Prerequisites', 'Access, tools or training needed first.'],
] as const;

interface InfoPanelProps {
  sop: SopInfo;
  edit: (changes: Partial<SopInfo>) => void;
}

export function InfoPanel({ sop, edit }: InfoPanelProps) {
  return (
    <>
      <Group title="Document control">
        <Note>Saved with this guide. Use them anywhere as placeholders, e.g. [[Doc_Number]].</Note>
        {CONTROL_FIELDS.map(([field, label, hint]) => (
          <Row key={field} label={label}>
            <TextBox
              label={label}
              placeholder={hint}
              value={sop[field]}
              onChange={(text) => edit({ [field]: text })}
            />
          </Row>
        ))}
      </Group>
      <Group title="SOP sections">
        {TEXT_SECTIONS.map(([field, label, hint]) => (
          <Captioned key={field} caption={label}>
            <TextLines
              label={label}
              placeholder={hint}
              value={sop[field]}
              onChange={(text) => edit({ [field]: text })}
            />
          </Captioned>
        ))}
      </Group>
      <RowList
        title="Revision history"
        noun="Revision"
        rows={sop.revisions}
        blank={{ revision: '', date: '', author: '', change: '' }}
        line={[
          ['revision', 'Revision'],
          ['date', 'Date'],
          ['author', 'Author'],
        ]}
        below={['change', 'What changed']}
        whenEmpty="None yet; the current revision is listed as the initial release."
        onChange={(revisions) => edit({ revisions })}
      />
      <RowList
        title="Approval"
        noun="Signer"
        rows={sop.signoff}
        blank={{ role: '', name: '', date: '' }}
        line={[
          ['role', 'Role'],
          ['name', 'Name'],
        ]}
        onChange={(signoff) => edit({ signoff })}
      />
    </>
  );
}

type Cell<Field> = [field: NoInfer<Field>, hint: string];

interface RowListProps<Field extends string> {
  title: string;
  /** What one row is called. */
  noun: string;
  rows: Record<Field, string>[];
  blank: Record<Field, string>;
  /** The boxes beside a row's remove button. */
  line: Cell<Field>[];
  below?: Cell<Field>;
  whenEmpty?: string;
  onChange: (rows: Record<Field, string>[]) => void;
}

function RowList<Field extends string>(props: RowListProps<Field>) {
  const { title, noun, rows, blank, line, below, whenEmpty, onChange } = props;
  const addButton = useRef<HTMLButtonElement>(null);
  const add = (
    <IconButton
      ref={addButton}
      label={`Add ${noun.toLowerCase()}`}
      onClick={() => onChange([...rows, blank])}
    >
      <Plus />
    </IconButton>
  );
  return (
    <Group title={title} aside={add}>
      {rows.length === 0 && whenEmpty && <Note>{whenEmpty}</Note>}
      {rows.map((row, index) => {
        const box = ([field, hint]: Cell<Field>) => (
          <TextBox
            key={field}
            label={`${noun} ${index + 1} ${field}`}
            placeholder={hint}
            value={row[field]}
            onChange={(text) => onChange(rows.with(index, { ...row, [field]: text }))}
          />
        );
        return (
          <div key={index} className="designer-captioned">
            <div>
              {line.map(box)}
              <IconButton
                // A new button for each row that moves up, which a double click's second press leaves alone.
                key={rows.length}
                label={`Remove ${noun.toLowerCase()} ${index + 1}`}
                onClick={() => {
                  onChange(rows.toSpliced(index, 1));
                  addButton.current?.focus();
                }}
              >
                <X />
              </IconButton>
            </div>
            {below && box(below)}
          </div>
        );
      })}
    </Group>
  );
}
