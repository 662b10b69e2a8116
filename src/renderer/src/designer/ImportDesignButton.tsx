import { Upload } from 'lucide-react';
import { FileButton } from '@/components/ui/FileButton';
import { tooltip } from '@/components/ui/tooltip';

export function ImportDesignButton({ onPick }: { onPick: (file: File) => void }) {
  return (
    <FileButton
      label="Import design file"
      accept=".dovra-design,.json,application/json"
      {...tooltip('Add a design someone shared with you')}
      onPick={onPick}
    >
      <Upload aria-hidden="true" /> Import
    </FileButton>
  );
}
