import type { CloudAccount } from '@shared/cloud';
import { Check, Cloud } from 'lucide-react';
import { useEffect, useState } from 'react';
import { toast } from '@/components/dialogs';
import { Button } from '@/components/ui/Button';
import { Pill } from '@/components/ui/Pill';
import { WebLink } from '@/components/ui/TextLink';
import { attempt } from '@/lib/actions';
import { errorMessage } from '@/lib/errorMessage';
import { Card } from '../layout';
import { Loading, Problem } from './parts';
import { SignIn } from './SignIn';
import { sitesPage, withoutScheme } from './website';
import './cloudCard.css';

interface Connection {
  connected: boolean;
  account?: CloudAccount;
  /** Why the account could not be read. */
  problem?: string;
}

/** Connects the application to an account, and shows the account's help centers. */
export function CloudCard() {
  const [connection, setConnection] = useState<Connection | null>(null);

  async function load(): Promise<void> {
    const { connected } = await api.cloud.status();
    const loading = { connected };
    setConnection(loading);
    if (!connected) return;
    const read = await api.cloud.account().then(
      (account) => ({ account }),
      (error) => ({ problem: errorMessage(error) }),
    );
    // The person may have disconnected while the service was slow to answer.
    setConnection((shown) => (shown === loading ? { connected, ...read } : shown));
  }
  useEffect(() => void attempt(load), []);

  async function disconnect(): Promise<void> {
    await attempt(() => api.cloud.disconnect());
    await attempt(load);
  }

  function onConnected(account: CloudAccount): void {
    setConnection({ connected: true, account });
    toast('Connected to Dovra Cloud');
  }

  function body() {
    if (connection?.connected === false) return <SignIn onConnected={onConnected} />;
    if (connection?.problem) return <Problem>{connection.problem}</Problem>;
    return connection?.account ? <HelpCenters account={connection.account} /> : <Loading />;
  }

  return (
    <Card label="Dovra Cloud" className="cloud-card">
      <header className="cloud-card-header">
        <span className="cloud-card-icon">
          <Cloud size={20} />
        </span>
        <div className="settings-row-text">
          <div className="cloud-card-line">
            <h2>Dovra Cloud</h2>
            {connection?.connected && !connection.problem && (
              <Pill tone="good">
                <Check size={12} /> Connected
              </Pill>
            )}
          </div>
          <p className="settings-row-description">
            Hosts a help center of your guides at its own web address.
          </p>
        </div>
        {connection?.connected && (
          <Button aria-label="Disconnect Dovra Cloud" onClick={disconnect}>
            Disconnect
          </Button>
        )}
      </header>
      <div className="cloud-card-body">{body()}</div>
    </Card>
  );
}

function HelpCenters({ account: { sites } }: { account: CloudAccount }) {
  return (
    <>
      {sites.length === 0 ? (
        <p>No help centers yet. Create one when you publish: Library → Website → Publish to Dovra Cloud.</p>
      ) : (
        <ul aria-label="Help centers" className="cloud-list">
          {sites.map(({ name, url, live }) => (
            <li key={name} className="cloud-card-site">
              <span>{withoutScheme(url)}</span>
              {live ? 'Published' : 'Nothing published yet'}
              {live && <WebLink href={url}>Open</WebLink>}
            </li>
          ))}
        </ul>
      )}
      {sitesPage && <WebLink href={sitesPage}>Manage help centers and tokens on the website</WebLink>}
    </>
  );
}
