import type { Step } from '@shared/records';
import { Camera, Clipboard, Image, PenLine, Undo2 } from 'lucide-react';
import type { DragEvent } from 'react';
import { openImageEditor } from '@/annotate/store';
import { StepImage } from '@/components/stepImage/StepImage';
import { attempt } from '@/lib/actions';
import { droppedImages, hasFiles } from '@/lib/droppedImages';
import { stayOpenFor } from '@/lib/stayOpen';
import { useDropTarget } from '@/lib/useDropTarget';
import { editorActions } from '../commands';
import { ImageMenu } from './ImageMenu';
import { SmallButton } from './SmallButton';
import './stepPicture.css';

interface StepPictureProps {
  step: Step;
  /** The card's. */
  label: string;
}

/** The step's screenshot, or the ways to get one. A picture dropped here takes its place. */
export function StepPicture({ step, label }: StepPictureProps) {
  const replace = (event: DragEvent) =>
    attempt(() =>
      stayOpenFor(async () => {
        const [image] = await droppedImages(event);
        if (image) await editorActions.replaceImage(step.id, image);
      }),
    );
  const target = useDropTarget(hasFiles, replace);
  return (
    <div className="step-picture-area" {...target}>
      {step.imagePath ? <ImageWithTools step={step} label={label} /> : <EmptyImage step={step} />}
    </div>
  );
}

function ImageWithTools({ step, label }: StepPictureProps) {
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the Edit button does the same by key */}
      <div onDoubleClick={() => openImageEditor(step.id)}>
        <StepImage
          step={step}
          alt={`${label} screenshot`}
          className="step-picture"
          onReplace={() => editorActions.replaceImage(step.id, 'file')}
        />
      </div>
      <div className="step-picture-tools">
        <SmallButton
          icon={<PenLine />}
          text="Edit"
          tip="Annotate, blur and crop (E)"
          onClick={() => openImageEditor(step.id)}
        />
        <ImageMenu step={step} label={label} />
      </div>
    </>
  );
}

function EmptyImage({ step: { id, originalImagePath } }: { step: Step }) {
  return (
    <div className="step-picture-empty">
      <span>No image. Drop one here, or</span>
      <SmallButton
        icon={<Camera />}
        text="Take screenshot"
        onClick={() => editorActions.replaceImage(id, 'screenshot')}
      />
      <SmallButton
        icon={<Clipboard />}
        text="Paste"
        onClick={() => editorActions.replaceImage(id, 'clipboard')}
      />
      <SmallButton
        icon={<Image />}
        text="Choose file"
        onClick={() => editorActions.replaceImage(id, 'file')}
      />
      {originalImagePath && (
        <SmallButton
          icon={<Undo2 />}
          text="Restore original"
          onClick={() => editorActions.restoreOriginalImage(id)}
        />
      )}
    </div>
  );
}
