import type { Step } from '@shared/records';
import type { ReactNode } from 'react';
import { StepImage } from '@/components/stepImage/StepImage';
import { Checkbox } from '@/components/ui/Checkbox';
import { useNearView } from '@/lib/useNearView';
import './tickedStep.css';

interface TickedStepProps {
  step: Step;
  label: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
  indent?: number;
  /** Stands before the screenshot. */
  number?: string;
  /** Stands at the end of the row. */
  children?: ReactNode;
}

/** A row of a list in which the person chooses steps. */
export function TickedStep({
  step,
  label,
  checked,
  onChange,
  indent = 0,
  number,
  children,
}: TickedStepProps) {
  const { ref, near } = useNearView();
  return (
    <li ref={ref} style={{ paddingLeft: indent }}>
      <Checkbox className="ticked-step" aria-label={label} checked={checked} onChange={onChange}>
        {number !== undefined && <span className="ticked-step-number">{number}</span>}
        <span className="ticked-step-picture">
          {near && step.imagePath && <StepImage step={step} alt="" className="ticked-step-image" />}
        </span>
        <span className={step.title ? 'ticked-step-title' : 'ticked-step-title ticked-step-untitled'}>
          {step.title || 'Untitled step'}
        </span>
        {children}
      </Checkbox>
    </li>
  );
}
