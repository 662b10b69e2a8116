import type { BackupPreferences, LocalBackupStatus } from '@shared/transfer/backups';
import { Archive } from 'lucide-react';
import { useState } from 'react';
import { toast } from '@/components/dialogs';
import { Button } from '@/components/ui/Button';
import { Spinner } from '@/components/ui/Spinner';
import { Toggle } from '@/components/ui/Toggle';
import { attempt } from '@/lib/actions';
import { formatDate, plural } from '@/lib/format';
import { saveSettings } from '@/lib/saveSettings';
import { useSettings } from '@/stores/settings';
import { Card, NumberField, Row } from '../layout';
import { SelectField } from '../SelectField';
import './backups.css';

const BACKUP_INTERVALS = [
  ['4', 'Every 4 hours'],
  ['24', 'Every day'],
  ['168', 'Every week'],
] as const;

const save = (backup: Partial<BackupPreferences>) => saveSettings({ backup });

interface AutomaticBackupsProps {
  /** None until it is known. */
  status: LocalBackupStatus | null;
  onChanged: () => void;
}

export function AutomaticBackups({ status, onChanged }: AutomaticBackupsProps) {
  const { auto, intervalHours, keep, folder } = useSettings(({ settings }) => settings.backup);
  const [running, setRunning] = useState(false);

  async function backUp(): Promise<void> {
    setRunning(true);
    await attempt(async () => {
      const { guides } = await api.backups.create();
      toast(`Backed up ${plural(guides, 'guide')}`);
    });
    setRunning(false);
    onChanged();
  }

  return (
    <Card title="Automatic backups">
      <Row
        title="Back up automatically"
        description="While Dovra is running. Only the newest automatic backups are kept; ones you make yourself stay until you delete them."
      >
        <Toggle label="Back up automatically" checked={auto} onChange={(on) => save({ auto: on })} />
      </Row>
      {auto && (
        <>
          <Row title="How often" indent>
            <SelectField
              label="Backup frequency"
              value={String(intervalHours)}
              options={BACKUP_INTERVALS}
              onChange={(hours) => save({ intervalHours: Number(hours) })}
            />
          </Row>
          <Row title="Keep" indent>
            <NumberField
              label="Automatic backups to keep"
              unit="backups"
              value={keep}
              min={1}
              max={100}
              onChange={(count) => save({ keep: count })}
            />
          </Row>
        </>
      )}
      <Row title="Backup folder" description={<span className="backup-folder">{status?.folder}</span>}>
        {folder && <Button onClick={() => save({ folder: '' })}>Use default</Button>}
        <Button onClick={() => attempt(() => api.backups.chooseFolder())}>Change…</Button>
      </Row>
      <div className="settings-row">
        <div role="status" className="backup-status">
          {status && <BackupStatus status={status} />}
        </div>
        <Button variant="primary" disabled={running} onClick={backUp}>
          {running ? <Spinner /> : <Archive />} Back up now
        </Button>
      </div>
    </Card>
  );
}

function BackupStatus({ status: { lastRunAt, nextRunAt, lastError } }: { status: LocalBackupStatus }) {
  const dateFormat = useSettings(({ settings }) => settings.general.dateFormat);
  const at = (time: string) => formatDate(time, dateFormat);
  const next = nextRunAt && (Date.parse(nextRunAt) <= Date.now() ? 'in a few minutes' : at(nextRunAt));
  return (
    <>
      {lastRunAt ? `Last backup ${at(lastRunAt)}.` : 'No backups yet.'}
      {next && ` Next one ${next}.`}
      {lastError && <p className="backup-error">The last backup failed: {lastError}</p>}
    </>
  );
}
