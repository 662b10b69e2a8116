import { type ReactNode, useId } from 'react';
import './radios.css';

interface RadiosProps<T extends string> {
  label: string;
  value: T;
  options: readonly { value: T; label: string; note?: ReactNode }[];
  onChange: (value: T) => void;
}

/** A few options one below the other, of which one holds. */
export function Radios<T extends string>({ label, value, options, onChange }: RadiosProps<T>) {
  const id = useId();
  return (
    <fieldset className="radios">
      <legend>{label}</legend>
      {options.map((option) => (
        <label key={option.value} className="radio">
          <input
            type="radio"
            name={id}
            checked={option.value === value}
            onChange={() => onChange(option.value)}
            aria-labelledby={`${id}-${option.value}`}
            aria-describedby={option.note ? `${id}-${option.value}-note` : undefined}
          />
          <span>
            <span id={`${id}-${option.value}`}>{option.label}</span>
            {option.note && <small id={`${id}-${option.value}-note`}>{option.note}</small>}
          </span>
        </label>
      ))}
    </fieldset>
  );
}
