import { Check } from 'lucide-react';
import { type ReactNode, type SyntheticEvent, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { moveFocus } from '@/lib/moveFocus';
import { noteOpenMenu } from '@/lib/openMenu';
import { useWindowEvent } from '@/lib/useWindowEvent';
import { IconButton } from './IconButton';
import './menu.css';

export interface MenuItem {
  label: string;
  icon?: ReactNode;
  /** Key text at the right. */
  hint?: string;
  /** Makes it a check entry. */
  checked?: boolean;
  disabled?: boolean;
  danger?: boolean;
  onSelect: () => void;
}

interface MenuProps {
  trigger: ReactNode;
  /** "-" draws a separator. */
  items: readonly (MenuItem | '-')[];
  label: string;
  buttonClassName?: string;
}

/** Menus often stand in rows that act on clicks themselves. */
const keep = (event: SyntheticEvent) => event.stopPropagation();

export function Menu({ trigger, items, label, buttonClassName }: MenuProps) {
  const [open, setOpen] = useState<'by-pointer' | 'by-key' | null>(null);
  const root = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const button = useRef<HTMLButtonElement>(null);
  const contains = (node: Node) => Boolean(root.current?.contains(node) || list.current?.contains(node));

  useEffect(() => {
    if (open === 'by-key') list.current?.querySelector<HTMLElement>('button:enabled')?.focus();
  }, [open]);
  const isOpen = open !== null;
  useEffect(() => (isOpen ? noteOpenMenu() : undefined), [isOpen]);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps events from what lies around it
    <div
      ref={root}
      className="menu"
      onClick={keep}
      onDoubleClick={keep}
      onKeyDown={(event) => {
        if (list.current) return moveFocus(event, list.current, 'button:enabled');
        if (event.key !== 'ArrowDown') return;
        event.preventDefault();
        setOpen('by-key');
      }}
      onBlur={({ relatedTarget }) => {
        if (relatedTarget && !contains(relatedTarget)) setOpen(null);
      }}
    >
      <IconButton
        ref={button}
        label={label}
        className={buttonClassName}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        // A click that no pointer made comes from Enter or Space.
        onClick={({ detail }) => setOpen(open ? null : detail === 0 ? 'by-key' : 'by-pointer')}
      >
        {trigger}
      </IconButton>
      {open && (
        <Dismiss
          inside={contains}
          onDismiss={(byKey) => {
            setOpen(null);
            if (byKey) button.current?.focus();
          }}
        >
          <BesideTree of={root}>
            <div ref={list} role="menu" aria-label={label} tabIndex={-1} className="menu-list">
              {items.map((item, place) =>
                item === '-' ? (
                  <hr key={place} />
                ) : (
                  <Entry
                    key={item.label}
                    {...item}
                    onSelect={() => {
                      setOpen(null);
                      // What the entry opens gives the focus back to the menu's button.
                      button.current?.focus();
                      item.onSelect();
                    }}
                  />
                ),
              )}
            </div>
          </BesideTree>
        </Dismiss>
      )}
    </div>
  );
}

/** Inside a tree, the entries would count as text of the item that the menu belongs to. */
function BesideTree({ of, children }: { of: { current: HTMLElement | null }; children: ReactNode }) {
  const place = of.current?.closest('[role="tree"]')?.parentElement;
  return place ? createPortal(children, place) : children;
}

interface DismissProps {
  inside: (node: Node) => boolean;
  onDismiss: (byKey: boolean) => void;
  children: ReactNode;
}

function Dismiss({ inside, onDismiss, children }: DismissProps) {
  useWindowEvent('mousedown', ({ target }) => inside(target as Node) || onDismiss(false), true);
  useWindowEvent(
    'keydown',
    (event) => {
      if (event.key !== 'Escape') return;
      // The dialog that holds the menu stays.
      event.stopPropagation();
      onDismiss(true);
    },
    true,
  );
  return children;
}

function Entry({ label, icon, hint, checked, disabled, danger, onSelect }: MenuItem) {
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: only check entries have a state
    <button
      type="button"
      role={checked === undefined ? 'menuitem' : 'menuitemcheckbox'}
      aria-checked={checked}
      disabled={disabled}
      className={danger ? 'menu-item menu-item-danger' : 'menu-item'}
      onClick={onSelect}
    >
      {icon}
      <span>{label}</span>
      {hint && <kbd>{hint}</kbd>}
      {checked && <Check aria-hidden="true" />}
    </button>
  );
}
