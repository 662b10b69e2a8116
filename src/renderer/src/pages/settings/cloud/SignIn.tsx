import { CLOUD_TOKEN_PREFIX, type CloudAccount } from '@shared/cloud';
import { Cloud } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { Button } from '@/components/ui/Button';
import { inputClass } from '@/components/ui/inputClass';
import { Spinner } from '@/components/ui/Spinner';
import { WebLink } from '@/components/ui/TextLink';
import { attempt } from '@/lib/actions';
import { useSignIn } from './useSignIn';
import { sitesPage, withoutScheme } from './website';

export function SignIn({ onConnected }: { onConnected: (account: CloudAccount) => void }) {
  const { signingIn, signIn, cancel } = useSignIn(onConnected);
  const [token, setToken] = useState('');
  const [busy, setBusy] = useState(false);

  async function connect(event: FormEvent): Promise<void> {
    event.preventDefault();
    if (busy || !token.trim()) return;
    setBusy(true);
    await attempt(async () => onConnected(await api.cloud.connect(token)));
    setBusy(false);
  }

  return (
    <>
      <p>
        Sign in with your Dovra account in the browser. Dovra opens the website, you choose Connect, and you
        come back here connected.
      </p>
      <div className="cloud-card-line">
        {signingIn ? (
          <>
            <span role="status" className="cloud-card-line">
              <Spinner /> Waiting for you in the browser…
            </span>
            <Button onClick={cancel}>Cancel</Button>
          </>
        ) : (
          <Button variant="primary" onClick={signIn}>
            <Cloud /> Sign in with Dovra
          </Button>
        )}
      </div>
      <details className="cloud-card-token">
        <summary>Use a token instead</summary>
        <p>
          Create a token under <strong>Connect the Dovra app</strong>
          {sitesPage && (
            <>
              {' at '}
              <WebLink href={sitesPage}>{withoutScheme(sitesPage)}</WebLink>
            </>
          )}
          , then paste it here.
        </p>
        <form className="cloud-card-line" onSubmit={connect}>
          <input
            type="password"
            className={inputClass}
            aria-label="Dovra Cloud token"
            placeholder={`${CLOUD_TOKEN_PREFIX}…`}
            autoComplete="off"
            spellCheck={false}
            value={token}
            onChange={(event) => setToken(event.target.value)}
          />
          <Button type="submit" disabled={busy || !token.trim()}>
            {busy && <Spinner />} Connect
          </Button>
        </form>
      </details>
    </>
  );
}
