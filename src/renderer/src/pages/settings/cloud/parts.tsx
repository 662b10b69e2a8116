import { Cloud } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '@/components/ui/Button';
import { Spinner } from '@/components/ui/Spinner';
import { goTo, routes } from '@/lib/routes';
import { Row } from '../layout';
import './parts.css';

/** Small pieces that the account card, the backups card and the sync page share. */

export function ConnectFirst({ description }: { description: string }) {
  return (
    <Row title="Connect Dovra Cloud first" description={description}>
      <Button variant="primary" onClick={() => goTo(routes.settings('integrations'))}>
        <Cloud /> Connect…
      </Button>
    </Row>
  );
}

export function Loading() {
  return (
    <div className="cloud-loading">
      <Spinner />
    </div>
  );
}

export function Problem({ children }: { children: ReactNode }) {
  return (
    <p role="alert" className="cloud-problem">
      {children}
    </p>
  );
}

interface ItemProps {
  icon?: ReactNode;
  title: ReactNode;
  detail: ReactNode;
  /** The controls. */
  children?: ReactNode;
}

/** A row of a `cloud-list`. */
export function Item({ icon, title, detail, children }: ItemProps) {
  return (
    <li className="settings-row">
      <div className="cloud-item">
        {icon}
        <div className="settings-row-text">
          <div className="settings-row-title">{title}</div>
          <div className="settings-row-description">{detail}</div>
        </div>
      </div>
      {children && <div className="settings-row-controls">{children}</div>}
    </li>
  );
}
