import type { ComponentProps, ReactNode } from 'react';
import { Button } from '@/components/ui/Button';
import { KeyCap } from '@/components/ui/KeyCap';
import './controls.css';

export function Section({ title, children }: { title?: ReactNode; children: ReactNode }) {
  return (
    <section className="props-section">
      {title && <h3>{title}</h3>}
      {children}
    </section>
  );
}

export function Note({ children }: { children: ReactNode }) {
  return <p className="props-note">{children}</p>;
}

export function Row({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="props-row">
      <span className="props-label">{label}</span>
      {children}
    </div>
  );
}

interface SliderProps {
  label: string;
  value: number;
  min: number;
  max: number;
  step?: number;
  format?: (value: number) => string;
  onChange: (value: number) => void;
}

export function Slider({ label, value, format = String, onChange, ...range }: SliderProps) {
  const shown = format(Math.round(value));
  return (
    <Row label={label}>
      <input
        type="range"
        aria-label={label}
        aria-valuetext={shown}
        value={value}
        {...range}
        onChange={(event) => onChange(event.target.valueAsNumber)}
      />
      <span className="props-readout">{shown}</span>
    </Row>
  );
}

/** Shows a stored value times `scale`, in steps of five per cent. */
export function PercentSlider({ value, scale = 100, onChange, ...rest }: SliderProps & { scale?: number }) {
  return (
    <Slider
      step={5}
      format={(position) => `${position}%`}
      value={Math.round(value * scale)}
      onChange={(position) => onChange(position / scale)}
      {...rest}
    />
  );
}

export function RadioGroup({ label, ...rest }: { label: string } & ComponentProps<'div'>) {
  return <div role="radiogroup" aria-label={label} {...rest} />;
}

interface OptionProps extends ComponentProps<'button'> {
  chosen: boolean;
  /** Tooltip and accessible name, for an option that shows no words. */
  label?: string;
}

export function Option({ chosen, label, ...rest }: OptionProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a focused radio input would take the arrow keys from the marks
    <button
      type="button"
      role="radio"
      aria-checked={chosen}
      aria-label={label}
      data-tooltip={label}
      {...rest}
    />
  );
}

interface SegmentsProps<T> {
  label: string;
  value: T;
  options: readonly (readonly [value: T, label: string, title?: string])[];
  onChange: (value: T) => void;
}

export function Segments<T>({ label, value, options, onChange }: SegmentsProps<T>) {
  return (
    <RadioGroup label={label} className="props-segments">
      {options.map(([option, text, title]) => (
        <Option key={text} chosen={option === value} label={title} onClick={() => onChange(option)}>
          {text}
        </Option>
      ))}
    </RadioGroup>
  );
}

export function Segmented<const T extends string | number | boolean>(props: SegmentsProps<T>) {
  return (
    <Row label={props.label}>
      <Segments {...props} />
    </Row>
  );
}

interface CheckProps {
  label: string;
  checked: boolean;
  icon?: ReactNode;
  onChange: (checked: boolean) => void;
}

export function Check({ label, checked, icon, onChange }: CheckProps) {
  return (
    <button
      type="button"
      role="switch"
      className="props-check"
      aria-checked={checked}
      aria-label={label}
      data-tooltip={label}
      onClick={() => onChange(!checked)}
    >
      {icon ?? label}
    </button>
  );
}

interface ActionButtonProps extends ComponentProps<'button'> {
  icon: ReactNode;
  keys?: string;
  danger?: boolean;
}

export function ActionButton({ icon, keys, danger, children, ...rest }: ActionButtonProps) {
  return (
    <Button variant="ghost" className={`props-action ${danger ? 'props-action-danger' : ''}`} {...rest}>
      {icon}
      <span>{children}</span>
      {keys && <KeyCap>{keys}</KeyCap>}
    </Button>
  );
}

export function LinkButton(props: ComponentProps<'button'>) {
  return <button type="button" className="props-link" {...props} />;
}
