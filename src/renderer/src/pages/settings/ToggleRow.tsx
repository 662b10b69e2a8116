import type { ReactNode } from 'react';
import { Toggle } from '@/components/ui/Toggle';
import { Row } from './layout';

interface ToggleRowProps {
  title: string;
  /** The switch's name, where it is not the title. */
  label?: string;
  description?: ReactNode;
  disabled?: boolean;
  checked: boolean;
  onChange: (checked: boolean) => void;
}

export function ToggleRow({ title, label = title, description, ...toggle }: ToggleRowProps) {
  return (
    <Row title={title} description={description}>
      <Toggle label={label} {...toggle} />
    </Row>
  );
}
