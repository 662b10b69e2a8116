import { safeAccent } from '@shared/colors';
import { ColorInput } from '@/components/ui/ColorInput';
import { useSettings } from '@/stores/settings';
import { Field, Note, type OptionsProps, Section, SelectField } from './rows';

const THEMES = [
  ['light', 'Light'],
  ['dark', 'Dark'],
] as const;

export function LookSection({ o, set }: OptionsProps) {
  const brand = useSettings(({ settings }) => settings.brand);
  return (
    <Section title="Look">
      {brand.enabled ? (
        <Note>
          <span className="option-swatch" style={{ background: safeAccent(brand.color) }} /> Color, font and
          logo come from your brand kit (Settings → Brand kit).
        </Note>
      ) : (
        <Field label="Accent color">
          <ColorInput
            label="Accent color"
            value={safeAccent(o.accent)}
            onCommit={(accent) => set({ accent })}
          />
        </Field>
      )}
      {(o.format === 'html' || o.format === 'demo') && (
        <SelectField label="Theme" value={o.theme} choices={THEMES} onChange={(theme) => set({ theme })} />
      )}
    </Section>
  );
}
