import { Select } from '@/components/ui/Select';

interface SelectFieldProps<T extends string> {
  label: string;
  value: T;
  options: readonly (readonly [value: T, text: string])[];
  onChange: (value: T) => void;
  className?: string;
}

export function SelectField<T extends string>({
  label,
  options,
  onChange,
  className = 'settings-box',
  ...rest
}: SelectFieldProps<T>) {
  return (
    <Select
      aria-label={label}
      className={className}
      onChange={(event) => onChange(event.target.value as T)}
      {...rest}
    >
      {options.map(([option, text]) => (
        <option key={option} value={option}>
          {text}
        </option>
      ))}
    </Select>
  );
}
