import type { Step } from '@shared/records';
import { type DragEvent, useRef, useState } from 'react';
import { DialogShell } from '@/components/ui/DialogShell';
import { hasFiles } from '@/lib/droppedImages';
import { stepImageUrl } from '@/lib/imageAddresses';
import { useImageLoad } from '@/lib/useImageLoad';
import { useWindowEvent } from '@/lib/useWindowEvent';
import { firstImage, placePicture } from '../actions/placePicture';
import { Canvas } from '../canvas/Canvas';
import { Properties } from '../properties/Properties';
import { annotate, useAnnotate } from '../store';
import { CopyToStepsDialog } from './CopyToStepsDialog';
import { Filmstrip } from './Filmstrip';
import { Header } from './Header';
import { isEditorKey } from './keyTarget';
import { shortcutFor } from './shortcuts';
import { Toolbar } from './Toolbar';
import './editorWindow.css';

export function EditorWindow({ step }: { step: Step }) {
  const closing = useAnnotate((state) => state.closing);
  const [copying, setCopying] = useState(false);
  const chooser = useRef<HTMLInputElement>(null);
  const pickImage = () => chooser.current?.click();
  const pasteAsked = useRef(false);

  function onKeyDown(event: KeyboardEvent): true {
    const run = !closing && isEditorKey(event) ? shortcutFor(event, pickImage) : undefined;
    pasteAsked.current = run === 'system-paste';
    if (typeof run === 'function') {
      event.preventDefault();
      // A key must not change the list under a drag.
      if (!annotate().base) run();
    }
    // Escape is one of the shortcuts: the shell never closes the editor by itself.
    return true;
  }

  // The paste event brings the system clipboard without asking for a permission.
  useWindowEvent('paste', (event) => {
    const picture = pasteAsked.current && firstImage(event.clipboardData?.files);
    pasteAsked.current = false;
    if (picture) void placePicture(picture);
  });

  function onDrop(event: DragEvent): void {
    const picture = firstImage(event.dataTransfer.files);
    if (!picture) return;
    event.preventDefault();
    event.stopPropagation();
    void placePicture(picture);
  }
  const allowFiles = (event: DragEvent) => hasFiles(event) && event.preventDefault();

  return (
    <DialogShell
      label="Image editor"
      variant="full"
      className="image-editor"
      onClose={annotate().close}
      savesItself
      onKeyDown={onKeyDown}
    >
      <div className="image-editor-layout" inert={closing}>
        <Header step={step} />
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the Picture tool does the same by key */}
        <div className="image-editor-middle" onDragEnter={allowFiles} onDragOver={allowFiles} onDrop={onDrop}>
          <Toolbar onPickImage={pickImage} />
          <Workspace
            key={`${step.id}/${step.imagePath}`}
            step={step}
            onCopyToSteps={() => setCopying(true)}
          />
        </div>
        <Filmstrip />
      </div>
      <input
        ref={chooser}
        type="file"
        hidden
        accept="image/png,image/jpeg,image/gif,image/webp,image/svg+xml"
        onChange={({ target }) => {
          const picture = target.files?.[0];
          target.value = '';
          if (picture) void placePicture(picture);
        }}
      />
      {copying && <CopyToStepsDialog step={step} onClose={() => setCopying(false)} />}
    </DialogShell>
  );
}

function Workspace({ step, onCopyToSteps }: { step: Step; onCopyToSteps: () => void }) {
  // Every save changes the step's address, and would have the same file loaded and decoded again.
  const [imageUrl] = useState(stepImageUrl(step) ?? '');
  const { size, failed } = useImageLoad(imageUrl);
  if (!size) {
    return (
      <p className="image-editor-loading">
        {failed ? 'This screenshot could not be loaded.' : 'Loading screenshot…'}
      </p>
    );
  }
  return (
    <>
      <Canvas guideId={step.guideId} imageUrl={imageUrl} image={size} />
      <Properties step={step} image={size} onCopyToSteps={onCopyToSteps} />
    </>
  );
}
