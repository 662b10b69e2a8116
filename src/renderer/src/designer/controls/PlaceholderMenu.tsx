import { TEMPLATE_PLACEHOLDERS } from '@shared/export/template/parts';
import { Select } from './inputs';

interface PlaceholderMenuProps {
  onPick: (token: string) => void;
  /** Also offers the page number and the page count. */
  page?: boolean;
}

export function PlaceholderMenu({ onPick, page }: PlaceholderMenuProps) {
  const keys = page ? [...TEMPLATE_PLACEHOLDERS, 'Page', 'Pages'] : TEMPLATE_PLACEHOLDERS;
  const options = keys.map((key) => ({ value: `[[${key}]]`, label: key.replaceAll('_', ' ') }));
  return (
    <Select
      label="Insert placeholder"
      value=""
      options={[{ value: '', label: '+ Placeholder' }, ...options]}
      onChange={onPick}
    />
  );
}
