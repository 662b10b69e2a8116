import type { ComponentProps, ReactNode } from 'react';
import { Field } from './Field';
import { inputClass } from './inputClass';

interface TextFieldProps extends ComponentProps<'input'> {
  label: ReactNode;
  hint?: ReactNode;
}

export function TextField({ label, hint, className = '', ...rest }: TextFieldProps) {
  return (
    <Field label={label} hint={hint}>
      {(control) => <input type="text" className={`${inputClass} ${className}`} {...control} {...rest} />}
    </Field>
  );
}
