import { ExternalLink } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import './textLink.css';

/** Opens in the system's browser. */
export function WebLink({ href, children }: { href: string; children: ReactNode }) {
  return (
    <a className="text-link" href={href} target="_blank" rel="noreferrer">
      {children}
      <ExternalLink aria-hidden="true" size={12} />
    </a>
  );
}

/** A button that looks like a link. */
export function LinkButton(props: Omit<ComponentProps<'button'>, 'className'>) {
  return <button type="button" className="text-link" {...props} />;
}
