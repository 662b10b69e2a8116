import type { SyncStatus } from '@shared/cloud/sync';
import { RefreshCw } from 'lucide-react';
import { toast } from '@/components/dialogs';
import { Button } from '@/components/ui/Button';
import { Spinner } from '@/components/ui/Spinner';
import { saveSettings } from '@/lib/saveSettings';
import { useSettings } from '@/stores/settings';
import { bytes } from '../cloud/bytes';
import type { Action } from '../cloud/useAction';
import { useTime } from '../cloud/useTime';
import { Card } from '../layout';
import { ToggleRow } from '../ToggleRow';

interface SyncingCardProps {
  status: SyncStatus;
  problem: string;
  action: Action;
  load: () => Promise<SyncStatus | undefined>;
}

export function SyncingCard({ status, problem, action: { busy, act }, load }: SyncingCardProps) {
  const auto = useSettings(({ settings }) => settings.backup.cloudSync);
  const time = useTime();
  const { usedBytes, limitBytes, lastRunAt } = status;
  const running = busy === 'run' || status.running;
  const failure = problem || status.lastError;

  async function syncNow(): Promise<void> {
    const { pushed, pulled, conflicts } = await api.sync.run();
    if (pushed + pulled > 0) return toast(`Synced: ${pushed} sent, ${pulled} received`);
    if (conflicts > 0) return toast('Some guides need a decision');
    // A pass also counts nothing when every transfer in it failed.
    const lastError = (await load())?.lastError;
    if (lastError) toast(lastError, 'error');
    else toast('Everything is up to date');
  }

  return (
    <Card title="Syncing">
      <ToggleRow
        title="Keep guides up to date by themselves"
        description="Every couple of minutes, changes here go up and changes from other computers come in. A guide changed in both places is never touched: you choose."
        checked={auto}
        onChange={(cloudSync) => saveSettings({ backup: { cloudSync } })}
      />
      <div className="settings-row">
        <div role="status" className="cloud-status">
          {limitBytes !== null && `Using ${bytes(usedBytes)} of ${bytes(limitBytes)} with backups. `}
          {running ? 'Syncing…' : lastRunAt && `Last synced ${time(lastRunAt)}.`}
          {failure && <p className="cloud-problem">{failure}</p>}
        </div>
        <Button disabled={running} onClick={() => act('run', syncNow)}>
          {running ? <Spinner /> : <RefreshCw />} Sync now
        </Button>
      </div>
    </Card>
  );
}
