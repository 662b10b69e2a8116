import type { ReactNode } from 'react';
import './keyCap.css';

export function KeyCap({ children }: { children: ReactNode }) {
  return <kbd className="key-cap">{children}</kbd>;
}
