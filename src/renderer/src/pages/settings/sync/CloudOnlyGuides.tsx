import type { CloudGuideSummary } from '@shared/cloud/sync';
import { CloudDownload } from 'lucide-react';
import { toast } from '@/components/dialogs';
import { Button } from '@/components/ui/Button';
import { Spinner } from '@/components/ui/Spinner';
import { plural } from '@/lib/format';
import { toastDone } from '@/stores/syncBadges';
import { Item } from '../cloud/parts';
import type { Action } from '../cloud/useAction';
import { useTime } from '../cloud/useTime';
import { Card } from '../layout';
import { confirmDiscard } from './questions';

export function CloudOnlyGuides({ guides, action }: { guides: CloudGuideSummary[]; action: Action }) {
  return (
    <Card
      title="In the cloud, not on this computer"
      description="Added from another computer. Bring one here to edit it."
    >
      <ul aria-label="Guides only in the cloud" className="cloud-list">
        {guides.map((guide) => (
          <CloudOnlyItem key={guide.id} guide={guide} action={action} />
        ))}
      </ul>
    </Card>
  );
}

function CloudOnlyItem({ guide, action: { busy, act } }: { guide: CloudGuideSummary; action: Action }) {
  const { id, steps, updatedAt } = guide;
  const title = guide.title || 'Untitled guide';
  const time = useTime();

  async function download(): Promise<void> {
    await toastDone([await api.sync.download(id)], `“${title}” is now on this computer`);
  }

  async function discard(): Promise<void> {
    if (!(await confirmDiscard(title))) return;
    await act(`discard-${id}`, async () => {
      await api.sync.discard(id);
      toast('Removed from Dovra Cloud');
    });
  }

  return (
    <Item
      icon={<CloudDownload />}
      title={title}
      detail={`${steps === null ? '' : `${plural(steps, 'step')} · `}changed ${time(updatedAt)}`}
    >
      <Button disabled={busy !== null} onClick={() => act(`download-${id}`, download)}>
        {busy === `download-${id}` && <Spinner />} Bring here
      </Button>
      <Button variant="ghost" className="sync-remove" disabled={busy !== null} onClick={discard}>
        Remove
      </Button>
    </Item>
  );
}
