import { type ComponentProps, useState } from 'react';
import { inputClass } from './inputClass';

interface LiveInputProps extends Omit<ComponentProps<'input'>, 'onChange' | 'onBlur'> {
  value: string;
  onChange: (value: string) => void;
}

/** A text box that saves every keystroke. The stored value lags behind, so it shows what was typed until it is left. */
export function LiveInput({ value, onChange, className = '', ...rest }: LiveInputProps) {
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <input
      type="text"
      className={`${inputClass} ${className}`}
      value={typed ?? value}
      onChange={({ target }) => {
        setTyped(target.value);
        onChange(target.value);
      }}
      onBlur={() => setTyped(null)}
      {...rest}
    />
  );
}
