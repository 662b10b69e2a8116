import type { ReactNode } from 'react';
import './pill.css';

interface PillProps {
  tone: 'good' | 'progress' | 'attention' | 'neutral';
  children: ReactNode;
}

/** A small badge that names a state. */
export function Pill({ tone, children }: PillProps) {
  return (
    <span className="pill" data-tone={tone}>
      {children}
    </span>
  );
}
