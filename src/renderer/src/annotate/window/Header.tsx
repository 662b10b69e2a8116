import type { Step } from '@shared/records';
import { ChevronLeft, ChevronRight, Copy, Maximize, Redo2, Undo2, ZoomIn, ZoomOut } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { tooltip } from '@/components/ui/tooltip';
import { useEditor } from '@/editor/store';
import { copyAnnotatedImage } from '@/export/annotatedImage';
import { editableImageSteps, goRelative } from '../actions/otherSteps';
import { annotate, useAnnotate } from '../store';
import { saveNow } from '../store/saving';
import { zoomIn, zoomOut } from './shortcuts';

export function Header({ step }: { step: Step }) {
  const order = editableImageSteps(useEditor());
  const place = order.findIndex((item) => item.step.id === step.id);
  const number = order[place]?.number;
  const canUndo = useAnnotate(({ past }) => past.length > 0);
  const canRedo = useAnnotate(({ future }) => future.length > 0);
  const zoom = useAnnotate((state) => state.zoom);
  const { undo, redo, setZoom, close } = annotate();

  async function copyImage(): Promise<void> {
    await saveNow();
    await copyAnnotatedImage(step.guideId, step.id);
  }

  return (
    <header className="image-editor-header">
      <IconButton label="Previous screenshot (Page Up)" disabled={place <= 0} onClick={() => goRelative(-1)}>
        <ChevronLeft />
      </IconButton>
      <IconButton
        label="Next screenshot (Page Down)"
        disabled={place === order.length - 1}
        onClick={() => goRelative(1)}
      >
        <ChevronRight />
      </IconButton>
      <p className="image-editor-name">
        <strong>{number ? `Step ${number}` : 'Screenshot'}</strong>
        {step.title && ` · ${step.title}`}
      </p>
      <IconButton label="Undo (Ctrl+Z)" disabled={!canUndo} onClick={undo}>
        <Undo2 />
      </IconButton>
      <IconButton label="Redo (Ctrl+Y)" disabled={!canRedo} onClick={redo}>
        <Redo2 />
      </IconButton>
      <span className="image-editor-divider" />
      <IconButton label="Zoom out (Ctrl+-)" onClick={zoomOut}>
        <ZoomOut />
      </IconButton>
      <Button
        variant="ghost"
        className="image-editor-zoom"
        {...tooltip('Actual size (Ctrl+1)')}
        onClick={() => setZoom(1)}
      >
        {zoom === null ? 'Fit' : `${Math.round(zoom * 100)}%`}
      </Button>
      <IconButton label="Zoom in (Ctrl++)" onClick={zoomIn}>
        <ZoomIn />
      </IconButton>
      <IconButton label="Fit to window (Ctrl+0)" onClick={() => setZoom(null)}>
        <Maximize />
      </IconButton>
      <span className="image-editor-divider" />
      <IconButton label="Copy image with annotations" onClick={copyImage}>
        <Copy />
      </IconButton>
      <Button variant="primary" className="image-editor-done" onClick={close}>
        Done
      </Button>
    </header>
  );
}
