import type { ReactNode } from 'react';
import './notice.css';

interface NoticeProps {
  tone: 'error' | 'warning' | 'success';
  role?: 'alert' | 'status';
  icon?: ReactNode;
  children: ReactNode;
}

/** A tinted message inside a form or a panel. */
export function Notice({ tone, role, icon, children }: NoticeProps) {
  return (
    <div role={role} className={`notice-box notice-box-${tone}`}>
      {icon}
      <p>{children}</p>
    </div>
  );
}
