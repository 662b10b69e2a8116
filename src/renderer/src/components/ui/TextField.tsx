import type { ComponentProps, ReactNode } from 'react';
import { Field } from './Field';
import { inputClass } from './inputClass';

interface TextFieldProps extends ComponentProps<'input'> {
  label: ReactNode;
  hint?: ReactNode;
  error?: string;
}

export function TextField({ label, hint, error, className = '', ...rest }: TextFieldProps) {
  return (
    <Field label={label} hint={hint} error={error}>
      {(control) => <input type="text" className={`${inputClass} ${className}`} {...control} {...rest} />}
    </Field>
  );
}
