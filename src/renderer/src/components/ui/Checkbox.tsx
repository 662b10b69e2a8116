import type { ComponentProps, ReactNode } from 'react';
import './checkbox.css';

interface CheckboxProps extends Omit<ComponentProps<'input'>, 'onChange' | 'type'> {
  checked: boolean;
  onChange: (checked: boolean) => void;
  /** Shown behind the box. A box without text takes an `aria-label`. */
  children?: ReactNode;
  /** Some, but not all, of what the box stands for. */
  mixed?: boolean;
}

export function Checkbox({
  checked,
  onChange,
  children,
  mixed = false,
  className = '',
  ...rest
}: CheckboxProps) {
  return (
    <label className={`checkbox ${className}`}>
      <input
        type="checkbox"
        checked={checked}
        onChange={(event) => onChange(event.target.checked)}
        ref={(element) => {
          if (element) element.indeterminate = mixed;
        }}
        {...rest}
      />
      {children && <span>{children}</span>}
    </label>
  );
}
