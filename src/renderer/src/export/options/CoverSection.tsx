import type { CoverOptions } from '@shared/export/options';
import { useId } from 'react';
import { Choice } from '@/components/ui/Choice';
import { inputClass } from '@/components/ui/inputClass';
import { PicturePicker } from './PicturePicker';
import { pickLogo } from './pickLogo';
import { Field, type OptionsProps, Section, Switch } from './rows';

const LAYOUTS = [
  { value: 'classic', label: 'Classic' },
  { value: 'centered', label: 'Centered' },
  { value: 'banner', label: 'Banner' },
] as const;

const TEXTS = [
  { field: 'subtitle', label: 'Subtitle', placeholder: 'Version 2 · [[Date]]' },
  { field: 'author', label: 'Author', placeholder: 'IT Support team' },
] as const;

export function CoverSection({ o, set }: OptionsProps) {
  const id = useId();
  const { cover, format } = o;
  if (format === 'html' && !o.coverPage) return null;
  const change = (patch: Partial<CoverOptions>) => set({ cover: { ...cover, ...patch } });
  return (
    <Section title={format === 'html' ? 'Cover page' : 'Title slide'}>
      <div className="option-layouts">
        <Choice
          label="Cover layout"
          value={cover.layout}
          options={LAYOUTS}
          onChange={(layout) => change({ layout })}
        />
      </div>
      {TEXTS.map(({ field, label, placeholder }) => (
        <Field key={field} label={label} htmlFor={id + field}>
          <input
            id={id + field}
            type="text"
            aria-label={`Cover ${field}`}
            className={`${inputClass} option-control`}
            placeholder={placeholder}
            value={cover[field]}
            onChange={({ target }) => change({ [field]: target.value })}
          />
        </Field>
      ))}
      <Field label="Logo">
        <PicturePicker name="Logo" value={cover.logo} read={pickLogo} onChange={(logo) => change({ logo })} />
      </Field>
      <Switch label="Show date" checked={cover.showDate} onChange={(showDate) => change({ showDate })} />
      <Switch
        label="Show step count"
        checked={cover.showStepCount}
        onChange={(showStepCount) => change({ showStepCount })}
      />
    </Section>
  );
}
