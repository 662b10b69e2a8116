import type { Step } from '@shared/records';
import type { OutlineItem } from '@shared/steptree';
import { memo } from 'react';
import type { StepLinkTarget } from '@/components/richText/StepLinkMenu';
import { useNearView } from '@/lib/useNearView';
import { StepCard } from '../card/StepCard';
import type { EditorDialog } from '../editorDialog';
import { useEditor } from '../store';
import { InsertBar } from './InsertBar';

interface StepPlaceProps {
  step: Step;
  item: OutlineItem;
  /** The step above it. */
  previous: string | undefined;
  stepLinks: readonly StepLinkTarget[];
  openDialog: (dialog: EditorDialog) => void;
}

/**
 * Holds a step's room in the document. Its card is drawn near the view, and stays while the person works on it and on the
 * next steps: the undo histories of its texts would go with it.
 */
export const StepPlace = memo(function StepPlace({
  step,
  item,
  previous,
  stepLinks,
  openDialog,
}: StepPlaceProps) {
  const { id } = item;
  const { ref, near } = useNearView(previous === undefined);
  const stays = useEditor(({ active, workedOn }) => active === id || workedOn.includes(id));
  return (
    <div
      ref={ref}
      data-step-place={id}
      tabIndex={-1}
      className={step.imagePath ? 'step-place step-place-tall' : 'step-place'}
    >
      {(near || stays) && (
        <>
          <InsertBar at={previous ? { after: previous } : { before: id }} openDialog={openDialog} />
          <StepCard step={step} item={item} stepLinks={stepLinks} />
        </>
      )}
    </div>
  );
});
