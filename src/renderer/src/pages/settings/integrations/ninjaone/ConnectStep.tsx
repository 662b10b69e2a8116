import type { NinjaConnectRequest } from '@shared/publish/ninjaone';
import { LogIn, Plug, TriangleAlert } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { toast } from '@/components/dialogs';
import { Button } from '@/components/ui/Button';
import { Choice } from '@/components/ui/Choice';
import { Notice } from '@/components/ui/Notice';
import { Spinner } from '@/components/ui/Spinner';
import { TextField } from '@/components/ui/TextField';
import { errorMessage } from '@/lib/errorMessage';
import { Instructions } from './Instructions';

const METHODS = [
  { value: 'client', label: 'API client (recommended)' },
  { value: 'signin', label: 'Sign in with NinjaOne' },
] as const;

interface ConnectStepProps {
  request: NinjaConnectRequest;
  set: (patch: Partial<NinjaConnectRequest>) => void;
  connected: boolean;
  onBack: () => void;
  onConnected: () => void;
}

export function ConnectStep({ request, set, connected, onBack, onConnected }: ConnectStepProps) {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const { host, auth, clientId, clientSecret } = request;
  const signin = auth === 'signin';
  const complete = clientId.trim() && (signin || clientSecret.trim());

  async function connect(event: FormEvent): Promise<void> {
    event.preventDefault();
    setBusy(true);
    setError(null);
    try {
      toast(`Connected to ${await api.ninjaone.connect(request)}`);
      set({ clientSecret: '' });
      onConnected();
    } catch (failure) {
      setError(errorMessage(failure));
    }
    setBusy(false);
  }

  return (
    <form onSubmit={connect}>
      <div className="integration-opened">
        <div>
          <Choice
            label="How Dovra connects"
            value={auth}
            options={METHODS}
            onChange={(chosen) => {
              set({ auth: chosen });
              setError(null);
            }}
          />
        </div>
        <Instructions host={host} signin={signin} />
        <div className="ninja-keys">
          <TextField
            label="Client ID"
            autoComplete="off"
            spellCheck={false}
            value={clientId}
            onChange={({ target }) => set({ clientId: target.value })}
          />
          <TextField
            label={signin ? 'Client secret (if shown)' : 'Client secret'}
            type="password"
            autoComplete="off"
            spellCheck={false}
            placeholder={connected ? 'Paste again to change' : undefined}
            value={clientSecret}
            onChange={({ target }) => set({ clientSecret: target.value })}
          />
        </div>
        {error && (
          <Notice tone="error" role="alert" icon={<TriangleAlert aria-hidden="true" />}>
            {error}
          </Notice>
        )}
      </div>
      <div className="integration-actions">
        {busy && (
          <p role="status">
            <Spinner size={14} />
            {signin ? 'Finish signing in in your browser…' : 'Connecting…'}
          </p>
        )}
        <div className="integration-line">
          <Button disabled={busy} onClick={onBack}>
            Back
          </Button>
          <Button type="submit" variant="primary" disabled={busy || !complete}>
            {signin ? <LogIn aria-hidden="true" /> : <Plug aria-hidden="true" />}
            {signin ? 'Sign in with NinjaOne' : 'Connect'}
          </Button>
        </div>
      </div>
    </form>
  );
}
