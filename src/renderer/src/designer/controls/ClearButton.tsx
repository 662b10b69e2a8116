import { X } from 'lucide-react';
import { IconButton } from '@/components/ui/IconButton';

export function ClearButton({ label, onClear }: { label: string; onClear: () => void }) {
  return (
    <IconButton
      label={label}
      onClick={(event) => {
        // The button is gone when the click reaches a row's label, which would then open the row's chooser.
        event.preventDefault();
        onClear();
      }}
    >
      <X />
    </IconButton>
  );
}
