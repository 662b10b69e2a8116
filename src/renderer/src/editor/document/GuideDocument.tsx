import type { Guide } from '@shared/records';
import { renumberLinks } from '@shared/stepLinks';
import { type DragEvent, type MouseEvent, useMemo } from 'react';
import { RichText } from '@/components/richText/RichText';
import { attempt } from '@/lib/actions';
import { droppedImages, hasFiles } from '@/lib/droppedImages';
import { stayOpenFor } from '@/lib/stayOpen';
import { useDropTarget } from '@/lib/useDropTarget';
import { ApprovalBanner } from '../approval/ApprovalBanner';
import { nameIn } from '../card/nameIn';
import { editorActions } from '../commands';
import type { EditorDialog } from '../editorDialog';
import { insertPoint } from '../insertionPoint';
import { useEditor } from '../store';
import { useSavedText } from '../useSavedText';
import { EmptyGuide } from './EmptyGuide';
import { InsertBar } from './InsertBar';
import { ReusableBanner } from './ReusableBanner';
import { ReviewBanner } from './ReviewBanner';
import { StepPlace } from './StepPlace';
import './guideDocument.css';

interface GuideDocumentProps {
  guide: Guide;
  openDialog: (dialog: EditorDialog) => void;
}

/** The guide as its readers will see it, to be written in place. */
export function GuideDocument({ guide, openDialog }: GuideDocumentProps) {
  const introduction = useSavedText(guide, 'description');
  const flat = useEditor((state) => state.flat);
  const target = useDropTarget(hasFiles, addDropped);
  return (
    <section aria-label="Guide document" className="guide-document" onMouseDown={clearSelection} {...target}>
      <div className="guide-column">
        <ReviewBanner guide={guide} />
        <ApprovalBanner guide={guide} onOpen={() => openDialog('approval')} />
        {guide.settings.reusable && <ReusableBanner setId={guide.id} />}
        <RichText
          {...introduction}
          value={renumberLinks(introduction.value, nameIn(flat))}
          stored={introduction.value}
          ariaLabel="Guide description"
          placeholder="Add an introduction: what this guide helps someone do…"
          className="guide-introduction"
        />
        <Steps openDialog={openDialog} />
      </div>
      {target['data-drop'] && <p className="guide-drop-note">Drop images to add them as steps</p>}
    </section>
  );
}

function Steps({ openDialog }: Pick<GuideDocumentProps, 'openDialog'>) {
  const flat = useEditor((state) => state.flat);
  const steps = useEditor((state) => state.steps);
  const byId = useMemo(() => new Map(steps.map((step) => [step.id, step])), [steps]);
  const stepLinks = useMemo(
    () => flat.map(({ id, number }) => ({ id, number, title: byId.get(id)?.title ?? '' })),
    [flat, byId],
  );
  if (flat.length === 0) return <EmptyGuide openDialog={openDialog} />;
  return (
    <>
      {flat.map((item, place) => (
        <StepPlace
          key={item.id}
          step={byId.get(item.id)!}
          item={item}
          previous={flat[place - 1]?.id}
          stepLinks={stepLinks}
          openDialog={openDialog}
        />
      ))}
      <InsertBar at="end" prominent openDialog={openDialog} />
    </>
  );
}

function addDropped(event: DragEvent): void {
  // Reading the files takes a while, in which another step may become the active one.
  const at = insertPoint();
  void attempt(() => stayOpenFor(async () => editorActions.addImageBytes(await droppedImages(event), at)));
}

/** Only a press beside the column: not on its scroll bar. */
function clearSelection({ target, currentTarget, nativeEvent }: MouseEvent): void {
  if (target === currentTarget && nativeEvent.offsetX < currentTarget.clientWidth) {
    useEditor.getState().setSelected([]);
  }
}
