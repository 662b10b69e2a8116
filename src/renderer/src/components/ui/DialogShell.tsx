import { type CSSProperties, type ReactNode, useEffect } from 'react';
import { createPortal } from 'react-dom';
import { useWindowEvent } from '@/lib/useWindowEvent';
import { beginWork } from '@/stores/openWork';
import { useDialogStack } from './dialogStack';
import { useFocusTrap } from './useFocusTrap';
import './dialogShell.css';

interface DialogShellProps {
  label: string;
  /** Asked for by Escape and a press beside the box. The owner decides. */
  onClose: () => void;
  /** Gets the window's keys first, while this dialog is on top. Returns true for an Escape that it used. */
  onKeyDown?: (event: KeyboardEvent) => unknown;
  /** `large` is a workspace of fixed size, `full` covers the window. */
  variant?: 'fitted' | 'large' | 'full';
  /** `top` is for questions asked from inside another dialog. */
  layer?: 'modal' | 'palette' | 'top';
  className?: string;
  style?: CSSProperties;
  /** Nothing is lost when its page is left. */
  savesItself?: boolean;
  children: ReactNode;
}

/** Dialogs listen side by side; the one beneath must not take the key that just closed the one above. */
const answered = new WeakSet<Event>();

/** What every dialog has: backdrop, box, focus trap, Escape and a place on the dialog stack. */
export function DialogShell(props: DialogShellProps) {
  const { label, onClose, onKeyDown, variant = 'fitted', layer = 'modal', className = '', style } = props;
  const isTop = useDialogStack(props.savesItself);
  const focus = useFocusTrap(isTop);
  useEffect(beginWork, []);
  useWindowEvent('keydown', (event) => {
    if (!isTop() || answered.has(event)) return;
    answered.add(event);
    if (onKeyDown?.(event) === true || event.key !== 'Escape') return;
    event.preventDefault();
    onClose();
  });

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape does the same by key
    <div
      className={`dialog-backdrop dialog-layer-${layer}`}
      onMouseDown={(event) => {
        if (event.target !== event.currentTarget) return;
        event.preventDefault();
        onClose();
      }}
    >
      <div
        role="dialog"
        aria-modal="true"
        aria-label={label}
        className={`dialog-box dialog-${variant} ${className}`}
        style={style}
        {...focus}
      >
        {props.children}
      </div>
    </div>,
    document.body,
  );
}
