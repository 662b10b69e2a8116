import { Check, ChevronRight } from 'lucide-react';

const STEPS = [
  ['instance', 'Your NinjaOne'],
  ['connect', 'Connect'],
  ['where', 'Where guides go'],
] as const;

export type SetupStep = (typeof STEPS)[number][0];

export function StepDots({ step }: { step: SetupStep }) {
  const current = STEPS.findIndex(([id]) => id === step);
  return (
    <ol aria-label="Setup steps" className="ninja-steps">
      {STEPS.map(([id, label], at) => (
        <li key={id} aria-current={at === current ? 'step' : undefined} data-done={at < current}>
          {at > 0 && <ChevronRight aria-hidden="true" size={14} />}
          <span>{at < current ? <Check aria-hidden="true" size={12} /> : at + 1}</span>
          {label}
        </li>
      ))}
    </ol>
  );
}
