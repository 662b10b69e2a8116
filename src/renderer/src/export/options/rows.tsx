import type { ExportOptions } from '@shared/export/options';
import { type ReactNode, useId } from 'react';
import { Select } from '@/components/ui/Select';
import { Toggle } from '@/components/ui/Toggle';
import { tooltip } from '@/components/ui/tooltip';
import './rows.css';

export interface OptionsProps {
  o: ExportOptions;
  /** Nested groups (`cover`, `gif`, `video`) are sent whole. */
  set: (patch: Partial<ExportOptions>) => void;
}

export function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="option-section">
      <h3>{title}</h3>
      {children}
    </section>
  );
}

export function Note({ children }: { children: ReactNode }) {
  return <p className="option-note">{children}</p>;
}

interface SwitchProps {
  label: string;
  checked: boolean;
  onChange: (value: boolean) => void;
  hint?: string;
}

export function Switch({ hint, ...toggle }: SwitchProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the toggle is a button
    <label className="option-row">
      <span {...(hint && tooltip(hint))}>{toggle.label}</span>
      <Toggle {...toggle} />
    </label>
  );
}

/** A label with one control beside it; the control carries its own accessible name. */
export function Field({
  label,
  htmlFor,
  children,
}: {
  label: string;
  htmlFor?: string;
  children: ReactNode;
}) {
  return (
    <div className="option-row">
      {htmlFor ? <label htmlFor={htmlFor}>{label}</label> : <span>{label}</span>}
      {children}
    </div>
  );
}

interface SelectFieldProps<T> {
  label: string;
  /** The accessible name, where it says more than the label. */
  name?: string;
  value: T;
  choices: readonly (readonly [value: T, text: string, disabled?: boolean])[];
  onChange: (value: T) => void;
}

export function SelectField<T extends string | number>(props: SelectFieldProps<T>) {
  const { label, name, value, choices, onChange } = props;
  const id = useId();
  return (
    <Field label={label} htmlFor={id}>
      <Select
        id={id}
        aria-label={name}
        className="option-control"
        value={value}
        onChange={({ target }) => onChange(choices[target.selectedIndex]![0])}
      >
        {choices.map(([choice, text, disabled]) => (
          <option key={choice} value={choice} disabled={disabled}>
            {text}
          </option>
        ))}
      </Select>
    </Field>
  );
}

interface SliderFieldProps {
  label: string;
  name?: string;
  value: number;
  min: number;
  max: number;
  step: number;
  readout: string;
  onChange: (value: number) => void;
}

export function SliderField({ label, name, readout, onChange, ...range }: SliderFieldProps) {
  const id = useId();
  return (
    <Field label={label} htmlFor={id}>
      <span className="option-control option-slider">
        <input
          id={id}
          type="range"
          aria-label={name}
          aria-valuetext={readout}
          {...range}
          onChange={({ target }) => onChange(target.valueAsNumber)}
        />
        <span aria-hidden="true">{readout}</span>
      </span>
    </Field>
  );
}
