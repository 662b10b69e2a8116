import { Pipette } from 'lucide-react';
import { IconButton } from '@/components/ui/IconButton';
import { annotate } from '../store';
import { Option, RadioGroup } from './controls';

interface SwatchesProps {
  label: string;
  colors: readonly string[];
  value: string;
  eyedropper?: boolean;
  onChange: (color: string) => void;
}

export function Swatches({ label, colors, value, eyedropper, onChange }: SwatchesProps) {
  return (
    <>
      <span className="props-label">{label}</span>
      <RadioGroup label={label} className="props-swatches">
        {colors.map((color) => (
          <Option
            key={color}
            label={color}
            chosen={color === value.toLowerCase()}
            className="props-swatch"
            style={{ background: color }}
            onClick={() => onChange(color)}
          />
        ))}
        <input
          type="color"
          className="props-swatch props-swatch-custom"
          aria-label="Custom color"
          data-tooltip="Custom color"
          value={/^#[\da-f]{6}$/i.test(value) ? value : '#000000'}
          onChange={(event) => onChange(event.target.value)}
        />
        {eyedropper && (
          <IconButton
            label="Pick a color from the screenshot"
            className="props-swatch"
            onClick={() => annotate().setTool('eyedropper')}
          >
            <Pipette size={14} />
          </IconButton>
        )}
      </RadioGroup>
    </>
  );
}
