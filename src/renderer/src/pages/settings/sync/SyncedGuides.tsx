import type { SyncedGuide } from '@shared/cloud/sync';
import { Cloud, CloudDownload, CloudUpload, Ellipsis } from 'lucide-react';
import { useState } from 'react';
import { toast } from '@/components/dialogs';
import { Button } from '@/components/ui/Button';
import { Menu } from '@/components/ui/Menu';
import { Pill } from '@/components/ui/Pill';
import { Spinner } from '@/components/ui/Spinner';
import { Item } from '../cloud/parts';
import type { Action } from '../cloud/useAction';
import { useTime } from '../cloud/useTime';
import { Card } from '../layout';
import { ConflictDialog } from './ConflictDialog';
import { HistoryDialog } from './HistoryDialog';
import { confirmStop, confirmStopAndRemove } from './questions';

const STATE = {
  synced: { label: 'Up to date', tone: 'good' },
  local: { label: 'Changed here', tone: 'progress' },
  cloud: { label: 'Changed on another computer', tone: 'progress' },
  conflict: { label: 'Changed in both places', tone: 'attention' },
} as const;

export function SyncedGuides({ guides, action }: { guides: SyncedGuide[]; action: Action }) {
  const [conflict, setConflict] = useState<SyncedGuide | null>(null);
  const [history, setHistory] = useState<SyncedGuide | null>(null);
  return (
    <Card title="Kept in the cloud">
      {guides.length === 0 ? (
        <p className="cloud-none">
          No guides are kept in the cloud yet. Choose some below, or select guides in the library and choose
          Keep in Dovra Cloud.
        </p>
      ) : (
        <ul aria-label="Synced guides" className="cloud-list">
          {guides.map((guide) => (
            <GuideItem
              key={guide.guideId}
              guide={guide}
              action={action}
              onChoose={() => setConflict(guide)}
              onHistory={() => setHistory(guide)}
            />
          ))}
        </ul>
      )}
      {conflict && <ConflictDialog guide={conflict} action={action} onClose={() => setConflict(null)} />}
      {history && <HistoryDialog guide={history} action={action} onClose={() => setHistory(null)} />}
    </Card>
  );
}

interface GuideItemProps {
  guide: SyncedGuide;
  action: Action;
  onChoose: () => void;
  onHistory: () => void;
}

function GuideItem({ guide, action: { busy, act }, onChoose, onHistory }: GuideItemProps) {
  const { guideId, title, state, syncedAt } = guide;
  const time = useTime();

  async function stop(remove: boolean): Promise<void> {
    if (!(await (remove ? confirmStopAndRemove(title) : confirmStop(title)))) return;
    await act(`stop-${guideId}`, async () => {
      await api.sync.stop(guideId, remove);
      toast(remove ? 'Removed from Dovra Cloud' : 'No longer synced');
    });
  }

  const Icon = state === 'local' ? CloudUpload : CloudDownload;
  return (
    <Item icon={<Cloud />} title={title} detail={`Last in step ${time(syncedAt)}`}>
      <Pill tone={STATE[state].tone}>{STATE[state].label}</Pill>
      {state === 'conflict' && (
        <Button variant="primary" onClick={onChoose}>
          Choose…
        </Button>
      )}
      {(state === 'local' || state === 'cloud') && (
        <Button disabled={busy !== null} onClick={() => act(`run-${guideId}`, () => api.sync.run())}>
          {busy === `run-${guideId}` ? <Spinner /> : <Icon />} {state === 'local' ? 'Send now' : 'Bring here'}
        </Button>
      )}
      <Menu
        label={`More for ${title}`}
        trigger={<Ellipsis />}
        items={[
          { label: 'History…', onSelect: onHistory },
          { label: 'Stop syncing', onSelect: () => stop(false) },
          { label: 'Stop and remove from the cloud…', danger: true, onSelect: () => stop(true) },
        ]}
      />
    </Item>
  );
}
