import { instanceLabel } from '@shared/publish/ninjaone';
import { Unplug } from 'lucide-react';
import { confirm } from '@/components/dialogs';
import { Button } from '@/components/ui/Button';
import { attempt } from '@/lib/actions';
import { useSettings } from '@/stores/settings';
import { Row } from '../../layout';
import { hostOf } from '../summary';
import { UpdateAll } from './UpdateAll';
import { Where } from './Where';

export function Connected({ onEdit, onChanged }: { onEdit: () => void; onChanged: () => void }) {
  const { host, auth } = useSettings(({ settings }) => settings.publish.ninjaone);

  async function disconnect(): Promise<void> {
    const answer = await confirm({
      title: 'Disconnect NinjaOne?',
      message: 'Dovra forgets the client keys. Articles already in NinjaOne stay there.',
      confirmText: 'Disconnect',
      danger: true,
    });
    if (!answer) return;
    await attempt(() => api.ninjaone.disconnect());
    onChanged();
  }

  return (
    <>
      <Row
        title="Instance"
        description={`${hostOf(host)} · ${auth === 'signin' ? 'signed in as you' : 'API client'}`}
      >
        <span>{instanceLabel(host)}</span>
        <Button onClick={onEdit}>Change…</Button>
      </Row>
      <Where />
      <UpdateAll />
      <div className="integration-actions">
        <Button variant="ghost" className="integration-disconnect" onClick={disconnect}>
          <Unplug aria-hidden="true" />
          Disconnect
        </Button>
      </div>
    </>
  );
}
