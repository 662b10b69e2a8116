import type { BackupFileInfo } from '@shared/transfer/backups';
import { FolderOpen, RotateCcw } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { attempt } from '@/lib/actions';
import { formatDate, plural } from '@/lib/format';
import { useSettings } from '@/stores/settings';
import { Card } from '../layout';
import { backupSize } from './backupSize';
import './backups.css';

interface LocalBackupsProps {
  /** Newest first. */
  backups: BackupFileInfo[];
  onRestoreGuides: (path: string) => void;
  onRestoreAll: (backup: BackupFileInfo) => void;
}

export function LocalBackups({ backups, onRestoreGuides, onRestoreAll }: LocalBackupsProps) {
  async function open(): Promise<void> {
    const path = await attempt(() => api.backups.chooseFile());
    if (path) onRestoreGuides(path);
  }

  return (
    <Card title="Local backups" aside={<Button onClick={open}>Open a backup file…</Button>}>
      {backups.length === 0 ? (
        <p className="backup-none">
          No local backups in this folder yet. Cloud backups are listed separately above.
        </p>
      ) : (
        <ul aria-label="Backups" className="backup-list">
          {backups.map((backup) => (
            <li key={backup.path} className="settings-row">
              <BackupText backup={backup} />
              <div className="settings-row-controls">
                <Button onClick={() => onRestoreGuides(backup.path)}>Restore guides…</Button>
                <Button onClick={() => onRestoreAll(backup)}>
                  <RotateCcw /> Restore everything…
                </Button>
                <IconButton
                  label={`Show ${backup.name} in folder`}
                  onClick={() => attempt(() => api.backups.reveal(backup.path))}
                >
                  <FolderOpen />
                </IconButton>
              </div>
            </li>
          ))}
        </ul>
      )}
    </Card>
  );
}

function BackupText({ backup: { createdAt, auto, guides, steps, size } }: { backup: BackupFileInfo }) {
  const dateFormat = useSettings(({ settings }) => settings.general.dateFormat);
  const counts = guides >= 0 ? `${plural(guides, 'guide')}, ${plural(steps, 'step')} · ` : '';
  return (
    <div className="settings-row-text">
      <div className="settings-row-title">
        {formatDate(createdAt, dateFormat)} {auto && <span className="backup-auto">Auto</span>}
      </div>
      <div className="settings-row-description">
        {counts}
        {backupSize(size)}
      </div>
    </div>
  );
}
