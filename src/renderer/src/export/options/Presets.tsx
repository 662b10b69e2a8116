import type { ExportOptions, ExportPreset } from '@shared/export/options';
import { Save, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { prompt, toast } from '@/components/dialogs';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { Select } from '@/components/ui/Select';
import { tooltip } from '@/components/ui/tooltip';
import { attempt } from '@/lib/actions';
import { useSettings } from '@/stores/settings';
import { deletePreset, savePreset } from './storedPresets';
import './presets.css';

interface PresetsProps {
  options: ExportOptions;
  onApply: (preset: ExportPreset) => void;
}

/** Saves the options of a format under a name and brings them back. */
export function Presets({ options, onApply }: PresetsProps) {
  const stored = useSettings(({ settings }) => settings.export.presets);
  const presets = stored.filter((preset) => preset.options.format === options.format);
  const [selectedId, setSelectedId] = useState('');
  const selected = presets.find(({ id }) => id === selectedId);

  const choose = (id: string) => {
    setSelectedId(id);
    const preset = presets.find((other) => other.id === id);
    if (preset) onApply(preset);
  };
  const save = async () => {
    const name = await prompt({ title: 'Save export preset', label: 'Preset name', confirmText: 'Save' });
    if (!name) return;
    setSelectedId(await savePreset(name, options));
    toast(`Saved preset “${name}”`);
  };

  return (
    <div className="presets">
      <Select aria-label="Preset" value={selected?.id ?? ''} onChange={({ target }) => choose(target.value)}>
        <option value="">{presets.length > 0 ? 'Choose a preset…' : 'No presets yet'}</option>
        {presets.map(({ id, name }) => (
          <option key={id} value={id}>
            {name}
          </option>
        ))}
      </Select>
      {selected && (
        <IconButton label="Delete preset" onClick={() => attempt(() => deletePreset(selected.id))}>
          <Trash2 />
        </IconButton>
      )}
      <Button {...tooltip('Save these settings as a preset')} onClick={() => attempt(save)}>
        <Save aria-hidden="true" /> Save
      </Button>
    </div>
  );
}
