import type { Step } from '@shared/records';
import { useState } from 'react';
import { toast } from '@/components/dialogs';
import { Button } from '@/components/ui/Button';
import { Modal } from '@/components/ui/Modal';
import { Radios } from '@/components/ui/Radios';
import { plural } from '@/lib/format';
import { copySelectionTo, imageStepIds, sameSizeSteps } from '../actions/otherSteps';
import { selectedMarks, useAnnotate } from '../store';

const SCOPES = [
  { value: 'following', label: 'Following steps', note: 'Every screenshot after this one' },
  { value: 'all', label: 'All other steps', note: 'Every screenshot in the guide' },
  { value: 'same-size', label: 'Same-size screenshots', note: 'Only screenshots with the same dimensions' },
] as const;

type Scope = (typeof SCOPES)[number]['value'];

async function targetsOf(step: Step, scope: Scope): Promise<string[]> {
  if (scope === 'same-size') return sameSizeSteps(step);
  const ids = imageStepIds();
  return scope === 'all' ? ids.filter((id) => id !== step.id) : ids.slice(ids.indexOf(step.id) + 1);
}

export function CopyToStepsDialog({ step, onClose }: { step: Step; onClose: () => void }) {
  const count = useAnnotate((state) => selectedMarks(state).length);
  const [scope, setScope] = useState<Scope>('following');
  const [busy, setBusy] = useState(false);

  async function copy(): Promise<void> {
    setBusy(true);
    const targets = await targetsOf(step, scope);
    if (targets.length === 0) toast('No steps to copy to');
    else {
      await copySelectionTo(step, targets);
      onClose();
    }
    setBusy(false);
  }

  return (
    <Modal
      title={`Copy ${plural(count, 'annotation')} to…`}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button variant="primary" disabled={busy} onClick={copy}>
            Copy
          </Button>
        </>
      }
    >
      <Radios label="Copy to" value={scope} options={SCOPES} onChange={setScope} />
      <p className="image-editor-copy-note">
        Annotations keep the same position. Undo in the guide editor reverts all of it.
      </p>
    </Modal>
  );
}
