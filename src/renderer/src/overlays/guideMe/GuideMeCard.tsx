import type { GuideMeState } from '@shared/guideme';
import { CircleCheck, X } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { ProgressBar } from '@/components/ui/ProgressBar';
import { plural } from '@/lib/format';
import { send } from '../send';
import { GuideMeStepView } from './GuideMeStepView';

const stop = () => send(api.guideMe.stop());

export function GuideMeCard({ state }: { state: GuideMeState }) {
  const { guideTitle, index, total, step } = state;
  const refreshing = state.mode === 'refresh';
  const done = state.status === 'done';
  return (
    <>
      <header className="guide-me-header">
        <span className="guide-me-guide">
          {refreshing ? `Refreshing screenshots · ${guideTitle}` : guideTitle}
        </span>
        {!done && (
          <span className="guide-me-position">
            {index + 1} / {total}
          </span>
        )}
        <IconButton
          label={refreshing ? 'Stop refreshing' : 'Exit Guide Me'}
          title={refreshing ? 'Stop (review what you have so far)' : 'Exit Guide Me'}
          onClick={stop}
        >
          <X />
        </IconButton>
      </header>
      <ProgressBar label="Progress" value={Math.min(index, total) / Math.max(1, total)} />
      {done && <Done state={state} />}
      {step && <GuideMeStepView state={state} step={step} />}
    </>
  );
}

function Done({ state: { mode, captured, guideTitle } }: { state: GuideMeState }) {
  const refreshing = mode === 'refresh';
  return (
    <div className="guide-me-done">
      <CircleCheck size={36} />
      <h1>All done!</h1>
      <p>
        {refreshing
          ? `${plural(captured, 'new screenshot')} for “${guideTitle}”. Review them before they replace the old ones.`
          : `You finished “${guideTitle}”.`}
      </p>
      <Button variant="primary" onClick={stop}>
        {refreshing ? 'Review in Dovra' : 'Close'}
      </Button>
    </div>
  );
}
