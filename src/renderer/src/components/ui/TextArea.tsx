import type { ComponentProps, ReactNode } from 'react';
import { Field } from './Field';
import { inputClass } from './inputClass';

interface TextAreaProps extends ComponentProps<'textarea'> {
  label: ReactNode;
  hint?: ReactNode;
}

export function TextArea({ label, hint, className = '', ...rest }: TextAreaProps) {
  return (
    <Field label={label} hint={hint}>
      {(control) => <textarea className={`${inputClass} ${className}`} {...control} {...rest} />}
    </Field>
  );
}
