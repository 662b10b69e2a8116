import type { ReactNode } from 'react';
import { tooltip } from '@/components/ui/tooltip';
import './controls.css';

export function Group({ title, aside, children }: { title: string; aside?: ReactNode; children: ReactNode }) {
  return (
    <section className="designer-group">
      <header>
        <h3>{title}</h3>
        {aside}
      </header>
      {children}
    </section>
  );
}

/** A click on the text reaches the row's first control. */
export function Row({ label, hint, children }: { label: string; hint?: string; children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is among the children
    <label className="designer-row" {...(hint && tooltip(hint))}>
      <span>{label}</span>
      <span className="designer-inline">{children}</span>
    </label>
  );
}

/** Controls that need the panel's whole width, under their caption. */
export function Captioned(props: { caption: string; aside?: ReactNode; children: ReactNode }) {
  return (
    <div className="designer-captioned">
      <div>
        <span>{props.caption}</span>
        {props.aside}
      </div>
      {props.children}
    </div>
  );
}

export function Note({ children }: { children: ReactNode }) {
  return <p className="designer-note">{children}</p>;
}
