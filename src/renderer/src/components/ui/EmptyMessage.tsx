import type { ReactNode } from 'react';
import './emptyMessage.css';

interface EmptyMessageProps {
  icon?: ReactNode;
  title: string;
  /** What to do about it. */
  children?: ReactNode;
  action?: ReactNode;
}

/** Stands centred where a list would be. */
export function EmptyMessage({ icon, title, children, action }: EmptyMessageProps) {
  return (
    <div className="empty-message">
      {icon && <span className="empty-message-icon">{icon}</span>}
      <h2>{title}</h2>
      {children && <p>{children}</p>}
      {action}
    </div>
  );
}
