import type { ReactNode } from 'react';
import { NumberInput } from '@/components/ui/NumberInput';
import './layout.css';

interface PageHeaderProps {
  title: string;
  description?: ReactNode;
}

export function PageHeader({ title, description }: PageHeaderProps) {
  return (
    <header className="settings-header">
      <h1>{title}</h1>
      {description && <p>{description}</p>}
    </header>
  );
}

interface CardProps {
  title?: string;
  description?: ReactNode;
  /** The group's name when the title does not say it. */
  label?: string;
  /** At the right end of the heading. */
  aside?: ReactNode;
  className?: string;
  children: ReactNode;
}

/** A titled group of settings. */
export function Card({ title, description, label, aside, className = '', children }: CardProps) {
  return (
    <section aria-label={label ?? title} className={`settings-card ${className}`}>
      {(title || aside) && (
        <header className="settings-card-header">
          <div>
            {title && <h2>{title}</h2>}
            {description && <p>{description}</p>}
          </div>
          {aside}
        </header>
      )}
      <div className="settings-panel">{children}</div>
    </section>
  );
}

interface RowProps {
  title: ReactNode;
  description?: ReactNode;
  /** For a setting that belongs to the one above it. */
  indent?: boolean;
  children?: ReactNode;
}

/** One setting: what it is at the left, its controls at the right. */
export function Row({ title, description, indent, children }: RowProps) {
  return (
    <div className={indent ? 'settings-row settings-row-indented' : 'settings-row'}>
      <div className="settings-row-text">
        <div className="settings-row-title">{title}</div>
        {description && <div className="settings-row-description">{description}</div>}
      </div>
      {children && <div className="settings-row-controls">{children}</div>}
    </div>
  );
}

interface NumberFieldProps {
  label: string;
  value: number;
  min: number;
  max: number;
  step?: number;
  unit?: string;
  onChange: (value: number) => void;
  width?: number;
}

/** A number box that reports only values on the step's grid, within the range. */
export function NumberField({ label, unit, onChange, width = 76, ...number }: NumberFieldProps) {
  return (
    <span className="number-field">
      <NumberInput aria-label={label} snap onCommit={onChange} style={{ width }} {...number} />
      {unit}
    </span>
  );
}
