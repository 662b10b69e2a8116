import { Search } from 'lucide-react';
import type { ComponentProps } from 'react';
import { inputClass } from './inputClass';
import './searchField.css';

/** A text field to search with; `className` sizes the whole control. */
export function SearchField({ className = '', ...rest }: ComponentProps<'input'>) {
  return (
    <span className={`search-field ${className}`}>
      <Search aria-hidden="true" />
      <input type="search" className={inputClass} spellCheck={false} {...rest} />
    </span>
  );
}
