import { type ReactNode, useId } from 'react';
import './field.css';

interface FieldProps {
  label: ReactNode;
  hint?: ReactNode;
  /** Draws the control, tied to its label and to the line below it. */
  children: (control: { id: string; 'aria-describedby'?: string }) => ReactNode;
}

/** A control with its label above it and a line of help below. */
export function Field({ label, hint, children }: FieldProps) {
  const id = useId();
  return (
    <div className="field">
      <label htmlFor={id} className="field-label">
        {label}
      </label>
      {children({ id, 'aria-describedby': hint ? `${id}-line` : undefined })}
      {hint && (
        <p id={`${id}-line`} className="field-hint">
          {hint}
        </p>
      )}
    </div>
  );
}
