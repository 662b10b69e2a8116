import type { GuideSummary } from '@shared/records';
import { CloudUpload } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { Checkbox } from '@/components/ui/Checkbox';
import { Spinner } from '@/components/ui/Spinner';
import { plural } from '@/lib/format';
import { toastDone } from '@/stores/syncBadges';
import type { Action } from '../cloud/useAction';
import { Card } from '../layout';

/** `guides` are those that are not in the cloud. */
export function AddGuides({ guides, action: { busy, act } }: { guides: GuideSummary[]; action: Action }) {
  const [ticks, setTicks] = useState<string[]>([]);
  // After a partly failed upload, the guides that made it have left the list.
  const ticked = ticks.filter((tick) => guides.some(({ id }) => id === tick));

  async function keep(): Promise<void> {
    await api.sync.keep(ticked);
    await toastDone(ticked, `${plural(ticked.length, 'guide')} kept in Dovra Cloud`);
    setTicks([]);
  }

  return (
    <Card
      title="Add guides"
      aside={
        <Button
          variant="primary"
          disabled={ticked.length === 0 || busy === 'keep'}
          onClick={() => act('keep', keep)}
        >
          {busy === 'keep' ? <Spinner /> : <CloudUpload />}
          {ticked.length > 0 ? `Keep ${ticked.length} in Dovra Cloud` : 'Keep in Dovra Cloud'}
        </Button>
      }
    >
      {guides.length === 0 ? (
        <p className="cloud-none">Every guide here is already kept in the cloud.</p>
      ) : (
        <ul aria-label="Guides not in the cloud" className="cloud-list sync-scroll sync-ticks">
          {guides.map(({ id, title }) => (
            <li key={id}>
              <Checkbox
                aria-label={`Keep ${title} in the cloud`}
                checked={ticked.includes(id)}
                onChange={(on) => setTicks(on ? [...ticked, id] : ticked.filter((other) => other !== id))}
              >
                {title}
              </Checkbox>
            </li>
          ))}
        </ul>
      )}
    </Card>
  );
}
