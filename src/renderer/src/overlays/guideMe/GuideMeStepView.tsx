import type { GuideMeState, GuideMeStep } from '@shared/guideme';
import { Check } from 'lucide-react';
import { useState } from 'react';
import { StepImage } from '@/components/stepImage/StepImage';
import { Button } from '@/components/ui/Button';
import { Spinner } from '@/components/ui/Spinner';
import { send } from '../send';

interface StepProps {
  state: GuideMeState;
  step: GuideMeStep;
}

/** The current step on the card, with the buttons of the walk. */
export function GuideMeStepView({ state, step }: StepProps) {
  const [pictured, setPictured] = useState('');
  const wantsPicture = pictured === step.id;
  const refreshing = state.mode === 'refresh';
  const found = state.status === 'found';
  return (
    <>
      <div key={step.id} className="guide-me-step">
        <div className="guide-me-title">
          {step.number && <span className="guide-me-number">{step.number}</span>}
          <h1>{step.title || 'Next step'}</h1>
        </div>
        {/* Only a few lines fit, so none of them is left empty. */}
        {step.text && <p className="guide-me-text">{step.text.replace(/\n+/g, '\n')}</p>}
        <Status state={state} step={step} />
        {step.picture && (!found || wantsPicture || refreshing) && (
          <StepImage step={step.picture} alt="" className="guide-me-picture" />
        )}
        {!refreshing &&
          step.choices.map(({ label, target }, place) => (
            <Button key={place} className="guide-me-choice" onClick={() => send(api.guideMe.choose(target))}>
              {label}
            </Button>
          ))}
      </div>
      <footer className="guide-me-buttons">
        {step.picture && found && (
          <Button
            variant="ghost"
            className="guide-me-toggle"
            onClick={() => setPictured(wantsPicture ? '' : step.id)}
          >
            {wantsPicture ? 'Hide screenshot' : 'Show screenshot'}
          </Button>
        )}
        <div>
          <Button disabled={state.index === 0} onClick={() => send(api.guideMe.back())}>
            Back
          </Button>
          {refreshing && <CaptureButton key={step.id} />}
          {/* The same button from step to step, so that quick clicks go on, but not a double click to “Finish”. */}
          <Button key={nextLabel(state)} variant="primary" onClick={() => send(api.guideMe.next())}>
            {nextLabel(state)}
          </Button>
        </div>
      </footer>
    </>
  );
}

function Status({ state, step }: StepProps) {
  const searching = state.status === 'searching';
  return (
    <div role="status" className="guide-me-status">
      {state.stepCaptured && (
        <p className="guide-me-taken">
          <Check /> New screenshot taken.
        </p>
      )}
      {searching && (
        <p className="guide-me-searching">
          <Spinner /> Looking for “{step.target?.name}”. Make sure that screen is open.
        </p>
      )}
      {!searching && !state.stepCaptured && <p>{instruction(state, step)}</p>}
    </div>
  );
}

function instruction({ mode, status }: GuideMeState, { typed, target }: GuideMeStep): string {
  const refreshing = mode === 'refresh';
  if (status === 'manual')
    return refreshing
      ? 'Set up the screen like the old screenshot, then press Capture.'
      : 'When you’ve done this, press Next.';
  if (typed)
    return refreshing
      ? 'Set up the field like the old screenshot, then press Capture.'
      : 'Type it in the highlighted field, then press Next.';
  const control = target?.controlType.toLowerCase() || 'control';
  return `Click the highlighted ${control} to ${refreshing ? 'retake this screenshot' : 'continue'}`;
}

function nextLabel({ mode, stepCaptured, index, total }: GuideMeState): string {
  const last = index === total - 1;
  if (mode === 'refresh' && !stepCaptured) return last ? 'Skip and finish' : 'Skip';
  return last ? 'Finish' : 'Next';
}

function CaptureButton() {
  const [busy, setBusy] = useState(false);
  const capture = () => {
    setBusy(true);
    send(api.guideMe.capture().finally(() => setBusy(false)));
  };
  return (
    <Button title="Take this step’s screenshot now" disabled={busy} onClick={capture}>
      {busy && <Spinner />} Capture
    </Button>
  );
}
