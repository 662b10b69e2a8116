import type { Step } from '@shared/records';
import type { OutlineItem } from '@shared/steptree';
import { memo } from 'react';
import type { StepLinkTarget } from '@/components/richText/StepLinkMenu';
import { EditableStepCard } from './EditableStepCard';
import { LinkedStepCard } from './LinkedStepCard';

export interface StepCardProps {
  step: Step;
  item: OutlineItem;
  /** All steps of the guide in outline order. */
  stepLinks: readonly StepLinkTarget[];
}

/** One step in the guide document. Copies of reusable steps are changed only where they come from. */
export const StepCard = memo(function StepCard({ step, item, stepLinks }: StepCardProps) {
  return step.settings.sharedFrom ? (
    <LinkedStepCard step={step} item={item} stepLinks={stepLinks} link={step.settings.sharedFrom} />
  ) : (
    <EditableStepCard step={step} item={item} stepLinks={stepLinks} />
  );
});
