import { ChevronDown } from 'lucide-react';
import type { ComponentProps } from 'react';
import { inputClass } from './inputClass';
import './select.css';

/** The platform's drop-down list in the look of the text fields; `className` sizes the whole control. */
export function Select({ className = '', ...rest }: ComponentProps<'select'>) {
  return (
    <span className={`select ${className}`}>
      <select className={inputClass} {...rest} />
      <ChevronDown aria-hidden="true" size={14} />
    </span>
  );
}
