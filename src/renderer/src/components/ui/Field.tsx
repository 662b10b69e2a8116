import { type ReactNode, useId } from 'react';
import './field.css';

interface FieldProps {
  label: ReactNode;
  hint?: ReactNode;
  /** Said in place of the hint, and announced. */
  error?: string;
  /** Draws the control, tied to its label and to the line below it. */
  children: (control: { id: string; 'aria-describedby'?: string; 'aria-invalid'?: true }) => ReactNode;
}

/** A control with its label above it and a line of help or an error below. */
export function Field({ label, hint, error, children }: FieldProps) {
  const id = useId();
  const line = error || hint;
  return (
    <div className="field">
      <label htmlFor={id} className="field-label">
        {label}
      </label>
      {children({
        id,
        'aria-describedby': line ? `${id}-line` : undefined,
        'aria-invalid': error ? true : undefined,
      })}
      {line && (
        <p
          id={`${id}-line`}
          role={error ? 'alert' : undefined}
          className={error ? 'field-error' : 'field-hint'}
        >
          {line}
        </p>
      )}
    </div>
  );
}
