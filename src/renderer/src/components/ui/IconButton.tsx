import type { ComponentProps } from 'react';
import './iconButton.css';

interface IconButtonProps extends ComponentProps<'button'> {
  /** Both the tooltip and the accessible name. */
  label: string;
}

export function IconButton({ label, className = '', ...rest }: IconButtonProps) {
  return (
    <button
      type="button"
      className={`icon-button ${className}`}
      aria-label={label}
      data-tooltip={label}
      {...rest}
    />
  );
}
