import { type PublishTarget, targetInfo } from '@shared/publish';
import { type ReactNode, useState } from 'react';
import { confirm } from '@/components/dialogs';
import { Button } from '@/components/ui/Button';
import { Spinner } from '@/components/ui/Spinner';
import { WebLink } from '@/components/ui/TextLink';
import { attempt } from '@/lib/actions';
import { errorMessage } from '@/lib/errorMessage';
import { Row } from '../layout';
import { SecretField } from './fields';

interface TargetBodyProps {
  target: PublishTarget;
  /** A credential is saved. */
  saved: boolean;
  onChanged: () => void;
  onCancel?: () => void;
  /** The target's settings rows. */
  children: ReactNode;
}

/** The credential, the settings and the connection test of Notion, Confluence or WordPress. */
export function TargetBody({ target, saved, onChanged, onCancel, children }: TargetBodyProps) {
  const { label, secret, help, helpUrl } = targetInfo(target);
  const [testing, setTesting] = useState(false);
  const [outcome, setOutcome] = useState<{ ok: boolean; text: string } | null>(null);

  async function save(text: string | null): Promise<void> {
    await attempt(() => api.publish.setSecret(target, text));
    setOutcome(null);
    onChanged();
  }

  async function test(): Promise<void> {
    setTesting(true);
    setOutcome(null);
    try {
      setOutcome({ ok: true, text: `Connected as ${await api.publish.test(target)}.` });
    } catch (error) {
      setOutcome({ ok: false, text: errorMessage(error) });
    }
    setTesting(false);
  }

  async function disconnect(): Promise<void> {
    const answer = await confirm({
      title: `Disconnect ${label}?`,
      message: `Dovra forgets the ${secret.toLowerCase()}. Pages already published stay where they are.`,
      confirmText: 'Disconnect',
      danger: true,
    });
    if (answer) await save(null);
  }

  return (
    <>
      <Row
        title={secret}
        description={
          <>
            {help} <WebLink href={helpUrl}>How</WebLink>
          </>
        }
      >
        <SecretField label={`${label} ${secret}`} saved={saved} onSave={save} />
      </Row>
      {children}
      <div className="integration-actions">
        <p role="status" className={outcome?.ok ? 'integration-good' : 'integration-bad'}>
          {outcome?.text}
        </p>
        <div className="integration-line">
          <Button disabled={!saved || testing} onClick={test}>
            {testing && <Spinner />}
            Test connection
          </Button>
          {saved && (
            <Button variant="ghost" className="integration-disconnect" onClick={disconnect}>
              Disconnect
            </Button>
          )}
          {onCancel && <Button onClick={onCancel}>Cancel</Button>}
        </div>
      </div>
    </>
  );
}
