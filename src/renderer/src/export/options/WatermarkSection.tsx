import type { DocumentTemplate } from '@shared/export/template';
import { Button } from '@/components/ui/Button';
import { Note, Section } from './rows';

interface WatermarkSectionProps {
  design: DocumentTemplate | undefined;
  /** Opens the designer on its watermark tab. */
  onEdit: () => void;
}

export function WatermarkSection({ design, onEdit }: WatermarkSectionProps) {
  return (
    <Section title="Watermark">
      <div className="option-row">
        <span className="option-text">{design?.page.watermark.text.trim() || 'No custom watermark'}</span>
        <Button onClick={onEdit}>Edit watermark…</Button>
      </div>
      <Note>Text, color, size, opacity and angle. Saved with your document design.</Note>
    </Section>
  );
}
