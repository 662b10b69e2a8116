import { type ReactNode, useId } from 'react';
import './choice.css';

interface ChoiceProps<T extends string> {
  label: string;
  value: T;
  options: readonly { value: T; label: ReactNode }[];
  onChange: (value: T) => void;
}

/** A few options side by side, of which one holds. */
export function Choice<T extends string>({ label, value, options, onChange }: ChoiceProps<T>) {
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
            readOnly
          />
          <span>{option.label}</span>
        </label>
      ))}
    </div>
  );
}
