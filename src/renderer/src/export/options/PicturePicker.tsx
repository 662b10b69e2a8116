import { X } from 'lucide-react';
import { FileButton } from '@/components/ui/FileButton';
import { IconButton } from '@/components/ui/IconButton';
import './picturePicker.css';

interface PicturePickerProps {
  /** What the picture is, such as "Logo". */
  name: string;
  /** A data URL, or empty. */
  value: string;
  /** Returns null for a file that cannot be decoded; the picture then stays as it is. */
  read: (file: File) => Promise<string | null>;
  onChange: (value: string) => void;
}

export function PicturePicker({ name, value, read, onChange }: PicturePickerProps) {
  const pick = async (file: File) => {
    const picked = await read(file);
    if (picked) onChange(picked);
  };
  return (
    <span className="picture-picker">
      {value && <img src={value} alt={name} />}
      <FileButton label={`${name} file`} accept="image/png,image/jpeg,image/webp" onPick={pick}>
        {value ? 'Change' : 'Add'}
      </FileButton>
      {value && (
        <IconButton label={`Remove ${name.toLowerCase()}`} onClick={() => onChange('')}>
          <X />
        </IconButton>
      )}
    </span>
  );
}
