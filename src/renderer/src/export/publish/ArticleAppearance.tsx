import type { NinjaArticleStyle } from '@shared/publish/ninjaone';
import { ColorInput } from '@/components/ui/ColorInput';
import { Field, Note, SelectField, Switch } from '../options/rows';

const SPACINGS = [
  ['compact', 'Compact'],
  ['comfortable', 'Comfortable'],
  ['roomy', 'Roomy'],
] as const;
const FONTS = [
  ['system-ui', 'System'],
  ['sans-serif', 'Sans serif'],
  ['serif', 'Serif'],
  ['monospace', 'Monospace'],
] as const;
const CALLOUTS = [
  ['filled', 'Filled boxes'],
  ['outline', 'Accent border'],
] as const;

const pixels = <const T extends number>(...sizes: T[]) => sizes.map((size) => [size, `${size} px`] as const);

interface ArticleAppearanceProps {
  value: NinjaArticleStyle;
  onChange: (style: NinjaArticleStyle) => void;
}

export function ArticleAppearance({ value, onChange }: ArticleAppearanceProps) {
  const bind = <K extends keyof NinjaArticleStyle>(key: K) => ({
    value: value[key],
    onChange: (next: NinjaArticleStyle[K]) => onChange({ ...value, [key]: next }),
  });
  return (
    <details open className="publish-appearance">
      <summary>Article appearance</summary>
      <div className="pick-panel">
        <SelectField label="Spacing" choices={SPACINGS} {...bind('spacing')} />
        <Field label="Heading color">
          <ColorInput label="Heading color" value={value.accent} onCommit={bind('accent').onChange} />
        </Field>
        <SelectField label="Font" choices={FONTS} {...bind('font')} />
        <SelectField label="Text size" choices={pixels(12, 14, 16, 18)} {...bind('textSize')} />
        <SelectField label="Heading size" choices={pixels(18, 20, 22, 24)} {...bind('headingSize')} />
        <SelectField label="Callouts" choices={CALLOUTS} {...bind('callouts')} />
        <Switch label="Step dividers" checked={value.dividers} onChange={bind('dividers').onChange} />
        <Note>Saved for your next articles. Edit the guide’s instructions in the guide editor.</Note>
      </div>
    </details>
  );
}
