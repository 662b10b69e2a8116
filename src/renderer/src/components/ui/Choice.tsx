import { type ReactNode, useId } from 'react';
import './choice.css';

interface ChoiceProps<T extends string> {
  label: string;
  value: T;
  options: readonly { value: T; label: ReactNode }[];
  onChange: (value: T) => void;
  disabled?: boolean;
}

/** A few options side by side, of which one holds. */
export function Choice<T extends string>({ label, value, options, onChange, disabled }: ChoiceProps<T>) {
  const name = useId();
  return (
    <div role="radiogroup" aria-label={label} className="choice">
      {options.map((option) => (
        <label key={option.value} className="choice-option">
          {/* A click tells of the chosen option too, which a change does not. */}
          <input
            type="radio"
            name={name}
            checked={option.value === value}
            onClick={() => onChange(option.value)}
            disabled={disabled}
            readOnly
          />
          <span>{option.label}</span>
        </label>
      ))}
    </div>
  );
}
