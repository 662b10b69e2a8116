import { type KeyboardEvent, type ReactNode, useId, useRef, useState } from 'react';
import { moveFocus } from '@/lib/moveFocus';
import { ToolButton } from './ToolButton';

interface ToolMenuProps {
  label: string;
  header?: string;
  items: readonly { key: string; content: ReactNode; onSelect: () => void }[];
  disabled?: boolean;
  /** The button's class and content. */
  className: string;
  children: ReactNode;
}

/** A menu of the toolbar. It leaves the focus, and so the selection, in the text. */
export function ToolMenu({ label, header, items, className, ...button }: ToolMenuProps) {
  const [open, setOpen] = useState(false);
  const id = useId();
  const anchor = `--menu${id}`;
  const list = useRef<HTMLDivElement>(null);
  const walk = (event: KeyboardEvent) => list.current && moveFocus(event, list.current, 'button');

  return (
    <>
      <ToolButton
        label={label}
        className={`rich-text-tool ${className}`}
        style={{ anchorName: anchor }}
        aria-haspopup="menu"
        aria-expanded={open}
        popoverTarget={id}
        onKeyDown={walk}
        {...button}
      />
      <div
        id={id}
        popover="auto"
        role="menu"
        aria-label={label}
        className="rich-text-menu"
        style={{ positionAnchor: anchor }}
        onBeforeToggle={({ newState }) => setOpen(newState === 'open')}
        ref={list}
        onKeyDown={walk}
      >
        {open && header && <p role="presentation">{header}</p>}
        {open &&
          items.map(({ key, content, onSelect }) => (
            <button
              key={key}
              type="button"
              role="menuitem"
              popoverTarget={id}
              popoverTargetAction="hide"
              onClick={onSelect}
            >
              {content}
            </button>
          ))}
      </div>
    </>
  );
}
