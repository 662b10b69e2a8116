import type { DocumentTemplate } from '@shared/export/template';
import { LayoutTemplate } from 'lucide-react';
import { useId } from 'react';
import { Button } from '@/components/ui/Button';
import { DesignSwatch } from '@/designer/DesignSwatch';
import { Note, Section } from './rows';
import '../formatGrid.css';
import './designSection.css';

interface DesignSectionProps {
  templates: readonly DocumentTemplate[];
  value: string;
  onChange: (id: string) => void;
  /** Opens the designer; a batch has no single guide to open it on. */
  onCustomize?: () => void;
}

export function DesignSection({ templates, value, onChange, onCustomize }: DesignSectionProps) {
  const group = useId();
  return (
    <Section title="Design">
      <div role="radiogroup" aria-label="Design template" className="design-grid">
        {templates.map((design) => (
          <label key={design.id} className="format-option design-option">
            {/* Pressing the selected design counts too: the guide may not remember it yet. */}
            <input
              type="radio"
              name={group}
              checked={design.id === value}
              readOnly
              onClick={() => onChange(design.id)}
            />
            <DesignSwatch design={design} />
            <span>{design.name}</span>
          </label>
        ))}
      </div>
      {onCustomize ? (
        <>
          <Button className="design-customize" onClick={onCustomize}>
            <LayoutTemplate aria-hidden="true" /> Customize design and document info…
          </Button>
          <Note>
            Cover page, header and footer, borders, fonts, step layout and SOP sections. One design is used
            for both PDF and Word.
          </Note>
        </>
      ) : (
        <Note>
          To change a design or a guide's document info, export that guide on its own and choose Customize.
        </Note>
      )}
    </Section>
  );
}
