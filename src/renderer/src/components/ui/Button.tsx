import type { ComponentProps } from 'react';
import './button.css';

type ButtonVariant = 'primary' | 'secondary' | 'ghost' | 'danger';

interface ButtonProps extends ComponentProps<'button'> {
  variant?: ButtonVariant;
}

export function Button({ variant = 'secondary', className = '', ...rest }: ButtonProps) {
  return <button type="button" className={`button button-${variant} ${className}`} {...rest} />;
}
