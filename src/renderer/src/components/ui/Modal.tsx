import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { DialogShell } from './DialogShell';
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
  return (
    <DialogShell
      label={title}
      onClose={onClose}
      layer={top ? 'top' : 'modal'}
      className="modal"
      style={{ width }}
    >
      <header className="modal-header">
        <h2>{title}</h2>
        <IconButton label="Close" onClick={onClose}>
          <X />
        </IconButton>
      </header>
      <div className="modal-body">{children}</div>
      {footer && <footer className="modal-footer">{footer}</footer>}
    </DialogShell>
  );
}
