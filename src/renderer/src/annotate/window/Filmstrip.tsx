import type { Step } from '@shared/records';
import { memo } from 'react';
import { StepImage } from '@/components/stepImage/StepImage';
import { tooltip } from '@/components/ui/tooltip';
import { useEditor } from '@/editor/store';
import { useNearView } from '@/lib/useNearView';
import { imageSteps } from '../actions/otherSteps';
import { annotate, useAnnotate } from '../store';
import './filmstrip.css';

export function Filmstrip() {
  const openId = useAnnotate((state) => state.stepId);
  return (
    <footer className="filmstrip">
      <ol aria-label="Screenshots">
        {imageSteps(useEditor()).map(({ step, number }) => (
          <Thumbnail key={step.id} step={step} number={number} isOpen={step.id === openId} />
        ))}
      </ol>
    </footer>
  );
}

function bringIntoView(button: HTMLElement | null): void {
  button?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
}

const Thumbnail = memo(function Thumbnail({
  step,
  number,
  isOpen,
}: {
  step: Step;
  number: string;
  isOpen: boolean;
}) {
  const { ref, near } = useNearView();
  return (
    <li ref={ref}>
      <button
        ref={isOpen ? bringIntoView : undefined}
        type="button"
        className="filmstrip-thumbnail"
        aria-label={number ? `Edit step ${number} screenshot` : 'Edit screenshot'}
        aria-current={isOpen}
        {...tooltip(step.title || 'Untitled step')}
        onClick={() => annotate().switchStep(step.id)}
      >
        {near && (
          <span inert className="filmstrip-picture">
            <StepImage step={step} alt="" />
          </span>
        )}
        {number && <span className="filmstrip-number">{number}</span>}
      </button>
    </li>
  );
});
