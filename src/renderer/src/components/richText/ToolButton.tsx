import type { ComponentProps } from 'react';
import { IconButton } from '../ui/IconButton';

interface ToolButtonProps extends ComponentProps<typeof IconButton> {
  /** Whether the text at the cursor has it; not given for what only acts. */
  active?: boolean;
}

export function ToolButton({ active, ...rest }: ToolButtonProps) {
  // One stop for the Tab key; the arrow keys go on from there.
  return <IconButton className="rich-text-tool" tabIndex={-1} aria-pressed={active} {...rest} />;
}
