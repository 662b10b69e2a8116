import { type ComponentProps, useRef } from 'react';
import { Button } from './Button';

interface FileButtonProps extends Omit<ComponentProps<typeof Button>, 'onClick'> {
  /** The file input's accessible name. */
  label: string;
  accept: string;
  onPick: (file: File) => void;
}

/** A button that opens the file chooser for one file. */
export function FileButton({ label, accept, onPick, ...button }: FileButtonProps) {
  const input = useRef<HTMLInputElement>(null);
  return (
    <>
      <Button onClick={() => input.current?.click()} {...button} />
      <input
        ref={input}
        type="file"
        hidden
        aria-label={label}
        accept={accept}
        onChange={({ target }) => {
          const file = target.files?.[0];
          // Lets the same file be picked again.
          target.value = '';
          if (file) onPick(file);
        }}
      />
    </>
  );
}
