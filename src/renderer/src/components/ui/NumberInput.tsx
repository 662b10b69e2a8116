import { type ComponentProps, useState } from 'react';
import { inputClass } from './inputClass';
import { settledNumber, shownNumber, typedNumber } from './numberText';

interface NumberInputProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'type'> {
  value: number;
  onCommit: (value: number) => void;
  min: number;
  max: number;
  step?: number;
  /** Takes only multiples of the step. */
  snap?: boolean;
}

/** A number box that never corrects a half-typed number. */
export function NumberInput({
  value,
  onCommit,
  min,
  max,
  step = 1,
  snap = false,
  className = '',
  onKeyDown,
  onBlur,
  ...rest
}: NumberInputProps) {
  const [draft, setDraft] = useState<string | null>(null);
  const range = { min, max, step, snap };

  const commit = (number: number | null) => {
    if (number !== null) onCommit(number);
  };
  const settle = (text: string) => {
    commit(settledNumber(text, range));
    setDraft(null);
  };

  return (
    <input
      type="number"
      className={`${inputClass} ${className}`}
      value={draft ?? shownNumber(value)}
      min={min}
      max={max}
      step={step}
      onChange={(event) => {
        setDraft(event.target.value);
        commit(typedNumber(event.target.value, range));
      }}
      onKeyDown={(event) => {
        onKeyDown?.(event);
        if (event.key === 'Enter') settle(event.currentTarget.value);
        if (event.key === 'Escape') setDraft(null);
      }}
      onBlur={(event) => {
        onBlur?.(event);
        settle(event.target.value);
      }}
      {...rest}
    />
  );
}
