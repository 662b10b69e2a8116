import { useState } from 'react';
import { Connected } from './Connected';
import { Setup } from './Setup';
import type { SetupStep } from './StepDots';
import './ninjaone.css';

interface NinjaOneBodyProps {
  connected: boolean;
  onChanged: () => void;
  /** Given while NinjaOne is being added. */
  onCancel?: () => void;
}

export function NinjaOneBody({ connected, onChanged, onCancel }: NinjaOneBodyProps) {
  const [step, setStep] = useState<SetupStep | null>(null);
  if (connected && !step) return <Connected onEdit={() => setStep('instance')} onChanged={onChanged} />;
  const goOn = (next: SetupStep | null) => () => {
    setStep(next);
    onChanged();
  };
  return (
    <Setup
      step={step ?? 'instance'}
      setStep={setStep}
      connected={connected}
      onCancel={connected ? () => setStep(null) : onCancel}
      onConnected={goOn('where')}
      onDone={goOn(null)}
    />
  );
}
