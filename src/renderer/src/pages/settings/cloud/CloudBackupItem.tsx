import type { CloudBackupEntry } from '@shared/cloud';
import { Cloud, RotateCcw, Trash2 } from 'lucide-react';
import { confirm, toast } from '@/components/dialogs';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { Spinner } from '@/components/ui/Spinner';
import { plural } from '@/lib/format';
import { bytes } from './bytes';
import { Item } from './parts';
import type { Action } from './useAction';
import { useTime } from './useTime';
import '../backups/backups.css';

interface CloudBackupItemProps {
  backup: CloudBackupEntry;
  action: Action;
  restoreGuides: () => Promise<void>;
  restoreAll: () => Promise<void>;
}

function details({ guides, steps, plainSize, device }: CloudBackupEntry): string {
  const counts =
    guides !== null && plural(guides, 'guide') + (steps === null ? '' : `, ${plural(steps, 'step')}`);
  return [counts, bytes(plainSize), device && `from ${device}`].filter(Boolean).join(' · ');
}

export function CloudBackupItem({
  backup,
  action: { busy, act },
  restoreGuides,
  restoreAll,
}: CloudBackupItemProps) {
  const { id, auto } = backup;
  const taken = useTime()(backup.takenAt);

  async function remove(): Promise<void> {
    const confirmed = await confirm({
      title: 'Delete this cloud backup?',
      message: `The backup from ${taken} is removed from Dovra Cloud for good. Copies on your computer aren’t touched.`,
      confirmText: 'Delete',
      danger: true,
    });
    if (!confirmed) return;
    await act(`delete-${id}`, async () => {
      await api.cloud.backupDelete(id);
      toast('Deleted from Dovra Cloud');
    });
  }

  return (
    <Item
      icon={<Cloud />}
      title={
        <>
          {taken} {auto && <span className="backup-auto">Auto</span>}
        </>
      }
      detail={details(backup)}
    >
      <Button disabled={busy !== null} onClick={() => act(`guides-${id}`, restoreGuides)}>
        {busy === `guides-${id}` && <Spinner />} Restore guides…
      </Button>
      <Button disabled={busy !== null} onClick={() => act(`all-${id}`, restoreAll)}>
        {busy === `all-${id}` ? <Spinner /> : <RotateCcw />} Restore everything…
      </Button>
      <IconButton label={`Delete the cloud backup from ${taken}`} onClick={remove}>
        <Trash2 />
      </IconButton>
    </Item>
  );
}
