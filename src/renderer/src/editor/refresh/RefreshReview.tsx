import { SAME_LOOK } from '@shared/guideme/imageDifference';
import type { RefreshMiss, RefreshSession } from '@shared/guideme/refresh';
import { pictureAddress } from '@shared/pictureAddress';
import type { Step } from '@shared/records';
import { Check, TriangleAlert } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { toast } from '@/components/dialogs';
import { Button } from '@/components/ui/Button';
import { Modal } from '@/components/ui/Modal';
import { Spinner } from '@/components/ui/Spinner';
import { attempt } from '@/lib/actions';
import { plural } from '@/lib/format';
import { stepImageUrl } from '@/lib/imageAddresses';
import { changeable } from '../linkedSteps';
import { compareScreenshots } from './compareScreenshots';
import { ShotRow } from './ShotRow';
import './refreshReview.css';

interface RefreshReviewProps {
  guideId: string;
  steps: readonly Step[];
  /** With the number of screenshots that were put in place. */
  onClose: (count: number) => void;
}

/** Shows each retaken screenshot beside the old one; the person chooses which to use. */
export function RefreshReview({ guideId, steps, onClose }: RefreshReviewProps) {
  const [session, setSession] = useState<RefreshSession | null>(null);
  /** The steps whose screenshot looks different; null until all are compared. */
  const [changed, setChanged] = useState<string[] | null>(null);
  const [chosen, setChosen] = useState<string[]>([]);
  const [busy, setBusy] = useState(false);

  const stepOf = (id: string) => steps.find((step) => step.id === id);

  const load = useEffectEvent(async (id: string, signal: AbortSignal) => {
    const pending = await attempt(() => api.refresh.pending(id));
    if (signal.aborted) return;
    if (!pending) return onClose(0);
    setSession(pending);
    changeable(steps.flatMap((step) => (step.imagePath ? step.id : [])));
    // Somebody has to see first whether the others show what was hidden.
    const sure = pending.shots.filter(({ unsure }) => !unsure).map(({ stepId }) => stepId);
    setChosen(sure);
    const different: string[] = [];
    for (const shot of pending.shots) {
      const step = stepOf(shot.stepId);
      const before = step ? stepImageUrl(step) : null;
      if ((await compareScreenshots(before, pictureAddress(id, shot.file))) >= SAME_LOOK)
        different.push(shot.stepId);
      if (signal.aborted) return;
    }
    setChanged(different);
    setChosen(sure.filter((stepId) => different.includes(stepId)));
  });
  useEffect(() => {
    const loading = new AbortController();
    void load(guideId, loading.signal);
    return () => loading.abort();
  }, [guideId]);

  async function apply() {
    setBusy(true);
    const count = await attempt(() => api.refresh.apply(guideId, chosen));
    setBusy(false);
    if (count === undefined) return;
    if (count === 0) toast('No screenshots changed');
    else toast(`Updated ${plural(count, 'screenshot')}. The old ones are in version history.`);
    onClose(count);
  }

  async function discard() {
    if (busy) return;
    await attempt(() => api.refresh.discard(guideId));
    onClose(0);
  }

  const footer = (
    <>
      <p className="refresh-review-hint">A version is saved first, so you can go back in Version history.</p>
      <Button disabled={busy} onClick={discard}>
        Discard all
      </Button>
      <Button variant="primary" disabled={busy || !session} onClick={apply}>
        {busy ? <Spinner /> : <Check />}
        {chosen.length > 0 ? `Use ${plural(chosen.length, 'new screenshot')}` : 'Keep the old ones'}
      </Button>
    </>
  );

  return (
    <Modal title="Review refreshed screenshots" width={980} onClose={discard} footer={footer}>
      {session ? (
        <div className="refresh-review">
          <p>
            {plural(session.shots.length, 'new screenshot')}
            {changed && `, ${changed.length} of them look different`}. Arrows and notes move with the control,
            and your own blurs with the text they hide; automatic blurs are redone on the new screenshots.
          </p>
          {session.missed.length > 0 && <Misses missed={session.missed} />}
          <ul aria-label="Refreshed screenshots" className="refresh-review-shots">
            {session.shots.map((shot) => (
              <ShotRow
                key={shot.stepId}
                shot={shot}
                before={stepOf(shot.stepId)}
                changed={changed?.includes(shot.stepId)}
                chosen={chosen.includes(shot.stepId)}
                onChoose={(use) =>
                  setChosen(use ? [...chosen, shot.stepId] : chosen.filter((id) => id !== shot.stepId))
                }
              />
            ))}
          </ul>
        </div>
      ) : (
        <Spinner />
      )}
    </Modal>
  );
}

function Misses({ missed }: { missed: RefreshMiss[] }) {
  return (
    <div role="note" className="refresh-review-misses">
      <TriangleAlert />
      <div>
        <p>
          {missed.length === 1 ? 'One control wasn’t found' : `${missed.length} controls weren’t found`}. The
          app may have changed; check these steps.
        </p>
        <ul>
          {missed.map(({ stepId, number, control, title }) => (
            <li key={stepId}>
              Step {number}: “{control}”{title && ` (${title})`}
            </li>
          ))}
        </ul>
      </div>
    </div>
  );
}
