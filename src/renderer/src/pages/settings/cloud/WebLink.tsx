import { accountUrl } from '@shared/cloud';
import { ExternalLink } from 'lucide-react';
import type { ReactNode } from 'react';

const website = accountUrl();

/** The account website's page of help centers and tokens, when an address is built in. */
export const sitesPage = website && `${website}/sites`;

export const withoutScheme = (url: string) => url.replace(/^https?:\/\//, '');

export function WebLink({ href, children }: { href: string; children: ReactNode }) {
  return (
    <a className="cloud-card-link" href={href} target="_blank" rel="noreferrer">
      {children} <ExternalLink aria-hidden="true" size={12} />
    </a>
  );
}
