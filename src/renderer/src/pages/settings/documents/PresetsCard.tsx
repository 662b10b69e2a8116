import { type ExportPreset, formatInfo } from '@shared/export/options';
import { Trash2 } from 'lucide-react';
import { IconButton } from '@/components/ui/IconButton';
import { Pill } from '@/components/ui/Pill';
import { deletePreset } from '@/export/options/storedPresets';
import { attempt } from '@/lib/actions';
import { Card } from '../layout';

export function PresetsCard({ presets }: { presets: ExportPreset[] }) {
  return (
    <Card title="Export presets" description="Named export settings you saved in the export dialog.">
      {presets.length === 0 ? (
        <p className="documents-empty">
          None yet. In the export dialog, set things up and choose Save next to the preset list.
        </p>
      ) : (
        <ul aria-label="Export presets" className="documents-list">
          {presets.map(({ id, name, options }) => (
            <li key={id}>
              <Pill tone="neutral">{formatInfo(options.format).label}</Pill>
              <span className="documents-text">{name}</span>
              <IconButton label={`Delete preset ${name}`} onClick={() => attempt(() => deletePreset(id))}>
                <Trash2 />
              </IconButton>
            </li>
          ))}
        </ul>
      )}
    </Card>
  );
}
