import type { TextLook } from '@shared/export/template';
import { FONT_CHOICES } from '@shared/export/template/parts';
import { Bold, Italic } from 'lucide-react';
import { IconButton } from '@/components/ui/IconButton';
import { Color, Num, Select } from './inputs';

const fontOption = (font: string) => ({ value: font, label: font });
const fontOptions = FONT_CHOICES.map(fontOption);

interface LookEditorProps {
  label: string;
  look: TextLook;
  onChange: (look: TextLook) => void;
}

export function LookEditor({ label, look, onChange }: LookEditorProps) {
  const set = (patch: Partial<TextLook>) => onChange({ ...look, ...patch });
  const fonts = FONT_CHOICES.includes(look.font) ? fontOptions : [fontOption(look.font), ...fontOptions];
  return (
    <fieldset aria-label={label} className="designer-look">
      <Select label={`${label} font`} value={look.font} options={fonts} onChange={(font) => set({ font })} />
      <Num
        label={`${label} size`}
        value={look.size}
        min={4}
        max={120}
        step={0.5}
        unit="pt"
        onChange={(size) => set({ size })}
      />
      <IconButton
        label={`${label} bold`}
        className="designer-toggle"
        aria-pressed={look.bold}
        onClick={() => set({ bold: !look.bold })}
      >
        <Bold />
      </IconButton>
      <IconButton
        label={`${label} italic`}
        className="designer-toggle"
        aria-pressed={look.italic}
        onClick={() => set({ italic: !look.italic })}
      >
        <Italic />
      </IconButton>
      <Color label={`${label} color`} value={look.color} onChange={(color) => set({ color })} />
    </fieldset>
  );
}
