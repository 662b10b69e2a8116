import type { ReplaceOutcome } from '@shared/replace';
import { CircleCheck } from 'lucide-react';
import { useState } from 'react';
import { attempt } from '@/lib/actions';
import { plural } from '@/lib/format';
import { toast } from '../dialogs';
import { Button } from '../ui/Button';
import { Modal } from '../ui/Modal';
import { Spinner } from '../ui/Spinner';

export interface Replacement {
  outcome: ReplaceOutcome;
  find: string;
  replacement: string;
}

/** What a replacement changed, and the way back. */
export function ReplacedView({ outcome, find, replacement, onClose }: Replacement & { onClose: () => void }) {
  const [busy, setBusy] = useState(false);
  const [undone, setUndone] = useState<number | null>(null);

  async function undo(): Promise<void> {
    setBusy(true);
    await attempt(async () => {
      const count = await api.replace.undo(outcome.versions.map(({ versionId }) => versionId));
      setUndone(count);
      const left = outcome.guides - count;
      if (left > 0) toast(`${plural(left, 'guide')} changed since, and stayed as is`);
    });
    setBusy(false);
  }

  function status(): string {
    if (undone !== null) return `Put back: ${plural(undone, 'guide')} are as they were before.`;
    if (outcome.guides === 0) return 'Nothing changed: the text was edited since the search.';
    return `Replaced “${find}” with “${replacement}” ${plural(outcome.replacements, 'time')} in ${plural(outcome.guides, 'guide')}. A version of each guide was saved first, so you can also restore it later from Version history.`;
  }

  return (
    <Modal
      title="Find and replace"
      width={520}
      onClose={onClose}
      footer={
        <>
          {undone === null && outcome.guides > 0 && (
            <Button disabled={busy} onClick={undo}>
              {busy && <Spinner />} Undo
            </Button>
          )}
          <Button autoFocus variant="primary" onClick={onClose}>
            Done
          </Button>
        </>
      }
    >
      <div className="replace-done">
        <CircleCheck aria-hidden="true" size={20} />
        <p role="status">{status()}</p>
      </div>
    </Modal>
  );
}
