import { EXPORT_FORMATS, type ExportFormat } from '@shared/export/options';
import { useId } from 'react';
import { tooltip } from '@/components/ui/tooltip';
import { FORMAT_ICONS } from './formatIcons';
import './formatGrid.css';

interface FormatGridProps {
  /** Null while publishing. */
  value: ExportFormat | null;
  onChange: (format: ExportFormat) => void;
}

export function FormatGrid({ value, onChange }: FormatGridProps) {
  const name = useId();
  return (
    <div role="radiogroup" aria-label="Format" className="format-grid">
      {EXPORT_FORMATS.map(({ format, label, description }) => {
        const Icon = FORMAT_ICONS[format];
        return (
          <label key={format} className="format-option">
            {/* Pressing the selected format counts too: it brings back its last-used options. */}
            <input
              type="radio"
              name={name}
              checked={format === value}
              readOnly
              onClick={() => onChange(format)}
              {...tooltip(description)}
            />
            <Icon aria-hidden="true" size={20} />
            <span>{label}</span>
          </label>
        );
      })}
    </div>
  );
}
