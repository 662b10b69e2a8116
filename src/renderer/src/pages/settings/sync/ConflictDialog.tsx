import type { ConflictChoice, SyncedGuide } from '@shared/cloud/sync';
import { Check } from 'lucide-react';
import { toast } from '@/components/dialogs';
import { Modal } from '@/components/ui/Modal';
import type { Action } from '../cloud/useAction';

const CHOICES: { choice: ConflictChoice; title: string; explanation: string }[] = [
  {
    choice: 'both',
    title: 'Keep both',
    explanation: 'Keeps this copy as a separate guide, then takes the cloud version for this one.',
  },
  {
    choice: 'cloud',
    title: 'Use the cloud version',
    explanation:
      'Replaces this copy. A version of it is saved first, so you can bring it back from the guide’s history.',
  },
  {
    choice: 'mine',
    title: 'Use this copy',
    explanation: 'Replaces the cloud version with this one on every computer.',
  },
];

export interface GuideDialogProps {
  guide: SyncedGuide;
  action: Action;
  onClose: () => void;
}

export function ConflictDialog({ guide, action: { busy, act }, onClose }: GuideDialogProps) {
  function choose(choice: ConflictChoice): void {
    onClose();
    void act(`resolve-${guide.guideId}`, async () => {
      await api.sync.resolve(guide.guideId, choice);
      toast('Done');
    });
  }

  return (
    <Modal title={`“${guide.title}” changed in both places`} width={480} onClose={onClose}>
      <div className="sync-dialog">
        <p>
          This guide was edited here and on another computer since they were last in step. Nothing has been
          overwritten. What should happen?
        </p>
        {CHOICES.map(({ choice, title, explanation }) => (
          <button
            key={choice}
            type="button"
            className="sync-choice"
            disabled={busy !== null}
            onClick={() => choose(choice)}
          >
            <strong>
              {title} {choice === 'both' && <Check aria-hidden="true" />}
            </strong>
            {explanation}
          </button>
        ))}
      </div>
    </Modal>
  );
}
