import type { BackupFileInfo, LocalBackupStatus } from '@shared/transfer/backups';
import { useCallback, useEffect, useState } from 'react';
import { confirm } from '@/components/dialogs';
import { ImportDialog } from '@/components/importDialog/ImportDialog';
import { attempt } from '@/lib/actions';
import { formatDate } from '@/lib/format';
import { useSettings } from '@/stores/settings';
import { AutomaticBackups } from './backups/AutomaticBackups';
import { LocalBackups } from './backups/LocalBackups';
import { CloudBackups } from './cloud/CloudBackups';
import { PageHeader } from './layout';

export function BackupSettingsPage() {
  const { auto, intervalHours, folder } = useSettings(({ settings }) => settings.backup);
  const [status, setStatus] = useState<LocalBackupStatus | null>(null);
  const [restored, setRestored] = useState<string | null>(null);

  const reload = useCallback(() => attempt(async () => setStatus(await api.backups.status())), []);
  useEffect(() => void reload(), [auto, intervalHours, folder]);

  return (
    <>
      <PageHeader
        title="Backups"
        description="Copies of your whole library (guides, screenshots, designs) that you can bring back completely or a guide at a time."
      />
      <AutomaticBackups status={status} onChanged={reload} />
      <CloudBackups
        local={status}
        onLocalChanged={reload}
        onRestoreGuides={setRestored}
        onRestoreAll={restoreAll}
      />
      {status && (
        <LocalBackups backups={status.backups} onRestoreGuides={setRestored} onRestoreAll={restoreAll} />
      )}
      {restored && (
        <ImportDialog
          title="Restore guides from a backup"
          confirmLabel="Restore"
          folderId={null}
          load={() => api.backups.inspect(restored)}
          run={(options) => api.backups.restoreGuides(restored, options)}
          onClose={() => setRestored(null)}
        />
      )}
    </>
  );
}

async function restoreAll({ path, createdAt }: BackupFileInfo): Promise<void> {
  const { dateFormat } = useSettings.getState().settings.general;
  const answer = await confirm({
    title: 'Restore everything from this backup?',
    message: `Your whole library is replaced with the backup from ${formatDate(createdAt, dateFormat)}. Dovra restarts to do it. Your current library is kept in the “data-before-restore” folder next to it, just in case.`,
    confirmText: 'Restore and restart',
    danger: true,
  });
  if (answer) await attempt(() => api.backups.restoreLibrary(path));
}
