import type { RefObject } from 'react';
import { Choice } from '@/components/ui/Choice';
import { inputClass } from '@/components/ui/inputClass';
import { NumberInput } from '@/components/ui/NumberInput';
import { Select as DropDown } from '@/components/ui/Select';
import { Toggle } from '@/components/ui/Toggle';
import { ClearButton } from './ClearButton';
import { Row } from './layout';
import '@/components/ui/colorInput.css';

const fieldInput = `${inputClass} designer-input`;

/** `label` is the control's accessible name. */
export interface ControlProps<T> {
  label: string;
  value: T;
  onChange: (value: T) => void;
}

interface TextBoxProps extends ControlProps<string> {
  placeholder?: string;
}

interface Range {
  min: number;
  max: number;
  step?: number;
}

interface ChoiceProps<T> extends ControlProps<T> {
  options: readonly { value: T; label: string }[];
}

/** Options from labels by value, in their order. */
export function optionsOf<T extends string>(labels: Record<T, string>) {
  return (Object.keys(labels) as T[]).map((value) => ({ value, label: labels[value] }));
}

export function Check(props: { label: string; checked: boolean; onChange: (checked: boolean) => void }) {
  return (
    <Row label={props.label}>
      <Toggle {...props} />
    </Row>
  );
}

export function TextBox({ label, onChange, ...rest }: TextBoxProps) {
  return (
    <input
      type="text"
      aria-label={label}
      className={fieldInput}
      onChange={({ target }) => onChange(target.value)}
      {...rest}
    />
  );
}

interface TextLinesProps extends TextBoxProps {
  ref?: RefObject<HTMLTextAreaElement | null>;
}

export function TextLines({ label, onChange, ref, ...rest }: TextLinesProps) {
  return (
    <textarea
      ref={ref}
      aria-label={label}
      className={fieldInput}
      onChange={({ target }) => onChange(target.value)}
      {...rest}
    />
  );
}

export function Num({ label, onChange, unit, ...number }: ControlProps<number> & Range & { unit?: string }) {
  return (
    <span className="designer-number">
      <NumberInput aria-label={label} className="designer-input" onCommit={onChange} {...number} />
      <span>{unit}</span>
    </span>
  );
}

export function Slider({ label, onChange, ...range }: ControlProps<number> & Range) {
  return (
    <input
      type="range"
      aria-label={label}
      className="designer-slider"
      onChange={({ target }) => onChange(target.valueAsNumber)}
      {...range}
    />
  );
}

/** The empty text means no colour. A value that the well cannot show stays until another is picked. */
export function Color({ label, value, onChange, allowNone }: ControlProps<string> & { allowNone?: boolean }) {
  const shown = /^#[\da-f]{6}$/i.test(value) ? value.toLowerCase() : '#ffffff';
  return (
    <span className="designer-color" data-empty={!value}>
      {/* Every move in the chooser counts: the click that closes it may take this well away. */}
      <input
        type="color"
        aria-label={label}
        className="color-input"
        value={shown}
        onChange={({ target }) => onChange(target.value)}
      />
      {allowNone && !value && 'None'}
      {allowNone && value && <ClearButton label={`No ${label.toLowerCase()}`} onClear={() => onChange('')} />}
    </span>
  );
}

export function Select<T extends string | number>({ label, value, options, onChange }: ChoiceProps<T>) {
  return (
    <DropDown
      aria-label={label}
      className="designer-select"
      value={value}
      onChange={({ target }) => {
        const chosen = options[target.selectedIndex];
        if (chosen) onChange(chosen.value);
      }}
    >
      {options.map((option) => (
        <option key={option.value} value={option.value}>
          {option.label}
        </option>
      ))}
    </DropDown>
  );
}

export function Segmented<T extends string>(props: ChoiceProps<T>) {
  return (
    <div className="designer-segmented">
      <Choice {...props} />
    </div>
  );
}
