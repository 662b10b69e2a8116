import type { CloudBackupList, CloudBackupStatus } from '@shared/cloud';
import type { BackupFileInfo, LocalBackupStatus } from '@shared/transfer/backups';
import { CloudUpload } from 'lucide-react';
import { useEffect, useState } from 'react';
import { toast } from '@/components/dialogs';
import { Button } from '@/components/ui/Button';
import { Spinner } from '@/components/ui/Spinner';
import { errorMessage } from '@/lib/errorMessage';
import { saveSettings } from '@/lib/saveSettings';
import { useInterval } from '@/lib/useInterval';
import { useSettings } from '@/stores/settings';
import { Card } from '../layout';
import { ToggleRow } from '../ToggleRow';
import { bytes } from './bytes';
import { CloudBackupItem } from './CloudBackupItem';
import { ConnectFirst, Loading } from './parts';
import { useAction } from './useAction';
import { useTime } from './useTime';

interface CloudBackupsProps {
  local: LocalBackupStatus | null;
  onLocalChanged: () => void;
  onRestoreGuides: (path: string) => void;
  onRestoreAll: (backup: BackupFileInfo) => void;
}

export function CloudBackups({ local, onLocalChanged, onRestoreGuides, onRestoreAll }: CloudBackupsProps) {
  const enabled = useSettings(({ settings }) => settings.backup.cloud);
  const [status, setStatus] = useState<CloudBackupStatus | null>(null);
  const [list, setList] = useState<CloudBackupList | null>(null);
  const [problem, setProblem] = useState('');

  async function load(): Promise<void> {
    try {
      const next = await api.cloud.backupStatus();
      setStatus(next);
      setList(next.connected ? await api.cloud.backupList() : null);
      setProblem('');
    } catch (error) {
      setProblem(errorMessage(error));
    }
  }
  useEffect(() => void load(), [local?.lastRunAt, enabled]);
  useInterval(load, status?.uploading ? 2000 : null);
  const action = useAction(load);

  async function download(id: string): Promise<BackupFileInfo> {
    const backup = await api.cloud.backupDownload(id);
    onLocalChanged();
    return backup;
  }

  const latest = local?.backups[0];
  const uploading = action.busy === 'upload' || status?.uploading;
  const upload = (path: string) =>
    action.act('upload', async () => {
      await api.cloud.backupUpload(path);
      toast('Uploaded to Dovra Cloud');
    });

  return (
    <Card
      title="Dovra Cloud"
      description="Encrypted copies of your whole library, kept for you so you can bring it back on any computer you sign in on."
    >
      {!status && <Loading />}
      {status?.connected === false && (
        <ConnectFirst description="Sign in with your Dovra account to keep backups in the cloud." />
      )}
      {status?.connected && (
        <>
          <ToggleRow
            title="Also back up to Dovra Cloud"
            description="Each new backup is encrypted on this PC, then uploaded. The newest automatic backups are kept; older ones make room."
            checked={enabled}
            onChange={(cloud) => saveSettings({ backup: { cloud } })}
          />
          <div className="settings-row">
            <StatusLine status={status} list={list} problem={problem} />
            <Button disabled={!latest || uploading} onClick={() => latest && upload(latest.path)}>
              {uploading ? <Spinner /> : <CloudUpload />} Upload latest backup
            </Button>
          </div>
          {list?.backups.length === 0 && (
            <p className="cloud-none">
              No full-library cloud backups yet. Synced guides use cloud space separately. Turn the switch on,
              or upload your latest backup.
            </p>
          )}
          {list && list.backups.length > 0 && (
            <ul aria-label="Cloud backups" className="cloud-list">
              {list.backups.map((backup) => (
                <CloudBackupItem
                  key={backup.id}
                  backup={backup}
                  action={action}
                  restoreGuides={async () => onRestoreGuides((await download(backup.id)).path)}
                  restoreAll={async () => void onRestoreAll(await download(backup.id))}
                />
              ))}
            </ul>
          )}
        </>
      )}
    </Card>
  );
}

interface StatusLineProps {
  status: CloudBackupStatus;
  list: CloudBackupList | null;
  problem: string;
}

function StatusLine({ status: { uploading, lastUploadAt, lastError }, list, problem }: StatusLineProps) {
  const time = useTime();
  return (
    <div role="status" className="cloud-status">
      {list &&
        list.limitBytes !== null &&
        `Using ${bytes(list.usedBytes)} of ${bytes(list.limitBytes)} shared cloud storage (backups and synced guides). `}
      {uploading ? 'Uploading a backup…' : lastUploadAt && `Last uploaded ${time(lastUploadAt)}.`}
      {lastError && <p className="cloud-problem">The last upload failed: {lastError}</p>}
      {problem && <p className="cloud-problem">{problem}</p>}
    </div>
  );
}
