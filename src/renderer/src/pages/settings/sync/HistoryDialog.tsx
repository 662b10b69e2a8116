import type { SyncRevision } from '@shared/cloud/sync';
import { useEffect, useState } from 'react';
import { toast } from '@/components/dialogs';
import { Button } from '@/components/ui/Button';
import { Modal } from '@/components/ui/Modal';
import { Pill } from '@/components/ui/Pill';
import { errorMessage } from '@/lib/errorMessage';
import { plural } from '@/lib/format';
import { bytes } from '../cloud/bytes';
import { Item, Loading, Problem } from '../cloud/parts';
import { useTime } from '../cloud/useTime';
import type { GuideDialogProps } from './ConflictDialog';
import { confirmRestore } from './questions';

export function HistoryDialog({
  guide: { guideId, title },
  action: { busy, act },
  onClose,
}: GuideDialogProps) {
  const [revisions, setRevisions] = useState<SyncRevision[] | null>(null);
  const [problem, setProblem] = useState('');
  const time = useTime();
  useEffect(() => {
    api.sync.history(guideId).then(setRevisions, (error) => setProblem(errorMessage(error)));
  }, [guideId]);

  async function restore(revision: number): Promise<void> {
    if (!(await confirmRestore(title, revision))) return;
    onClose();
    await act(`restore-${guideId}`, async () => {
      await api.sync.restore(guideId, revision);
      toast(`Restored version ${revision}. It syncs as a new version shortly.`);
    });
  }

  const details = ({ createdAt, device, steps, pictures, size }: SyncRevision) =>
    [
      time(createdAt),
      device,
      steps !== null && plural(steps, 'step'),
      pictures > 0 && plural(pictures, 'picture'),
      bytes(size),
    ]
      .filter(Boolean)
      .join(' · ');

  return (
    <Modal title={`History of “${title}”`} width={540} onClose={onClose}>
      <div className="sync-dialog">
        <p>
          Every time this guide is saved to Dovra Cloud it becomes a version. The newest 10 are kept. Going
          back brings that version here; nothing is lost.
        </p>
        {problem ? <Problem>{problem}</Problem> : !revisions && <Loading />}
        {revisions && (
          <ul aria-label="Versions" className="cloud-list settings-panel sync-scroll">
            {revisions.map((entry) => (
              <Item
                key={entry.revision}
                title={
                  <>
                    Version {entry.revision} {entry.latest && <Pill tone="good">Newest</Pill>}{' '}
                    {entry.here && <Pill tone="progress">This copy</Pill>}
                  </>
                }
                detail={details(entry)}
              >
                {!entry.latest && (
                  <Button disabled={busy !== null} onClick={() => restore(entry.revision)}>
                    Restore
                  </Button>
                )}
              </Item>
            ))}
          </ul>
        )}
      </div>
    </Modal>
  );
}
