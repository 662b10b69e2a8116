import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { isNewestDialog, useFocusKept } from '@/lib/useFocusKept';
import { useWindowEvent } from '@/lib/useWindowEvent';
import { IconButton } from './IconButton';
import './modal.css';

interface ModalProps {
  title: string;
  /** Asked for by the close button, Escape and a press beside the box. The owner decides. */
  onClose: () => void;
  children: ReactNode;
  footer?: ReactNode;
  width?: number;
  /** Above other dialogs: for questions asked from inside one. */
  top?: boolean;
}

export function Modal({ title, onClose, children, footer, width = 420, top = false }: ModalProps) {
  const focus = useFocusKept();
  useWindowEvent('keydown', (event) => {
    // A question asked from inside a dialog closes alone.
    if (event.key === 'Escape' && isNewestDialog(focus.ref.current)) onClose();
  });

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape does the same by key
    <div
      className={`modal-backdrop ${top ? 'modal-backdrop-top' : ''}`}
      onMouseDown={(event) => {
        if (event.target !== event.currentTarget) return;
        event.preventDefault();
        onClose();
      }}
    >
      <div role="dialog" aria-modal="true" aria-label={title} className="modal" style={{ width }} {...focus}>
        <header className="modal-header">
          <h2>{title}</h2>
          <IconButton label="Close" onClick={onClose}>
            <X />
          </IconButton>
        </header>
        <div className="modal-body">{children}</div>
        {footer && <footer className="modal-footer">{footer}</footer>}
      </div>
    </div>,
    document.body,
  );
}
