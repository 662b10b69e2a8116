import { hasText } from '@shared/annotations/drawShape';
import { topmostAt } from '@shared/annotations/geometry';
import { type EditorTool, picksWords } from '@shared/annotations/tools';
import type { Size } from '@shared/geometry';
import { type PickedWord, wordAt } from '@shared/words';
import { type MouseEvent, type PointerEvent, useEffect, useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { assetUrlFor } from '@/lib/imageAddresses';
import { AnnotatedImage } from '../AnnotatedImage';
import { startTyping } from '../actions/marks';
import { annotate, useAnnotate } from '../store';
import { startGesture } from './gestures';
import { type Feedback, type Gesture, type Pointer, REACH, type Stage } from './gestures/gesture';
import { pan } from './gestures/pan';
import { Overlay } from './Overlay';
import { TextEditor } from './TextEditor';
import { useCanvasKeys } from './useCanvasKeys';
import { usePendingCrop } from './usePendingCrop';
import { useZoom } from './useZoom';
import { PAD, toImage } from './viewport';
import './canvas.css';

const CURSORS: Partial<Record<EditorTool, string>> = {
  select: 'default',
  grab: 'text',
  redact: 'text',
  eyedropper: 'copy',
};

const MIDDLE_BUTTON = 1;

interface CanvasProps {
  guideId: string;
  imageUrl: string;
  image: Size;
}

/** The screenshot being edited. It hands every press to a gesture, and is built afresh for each picture. */
export function Canvas({ guideId, imageUrl, image }: CanvasProps) {
  const { annotations, crop, tool, look, editingText, ocr } = useAnnotate();
  const area = useRef<HTMLDivElement>(null);
  const picture = useRef<HTMLDivElement>(null);
  const gesture = useRef<Gesture | null>(null);
  const pressStartedTyping = useRef(false);
  const [feedback, show] = useState<Feedback>({});
  const [hoverWord, setHoverWord] = useState<PickedWord>();
  const spaceHeld = useCanvasKeys();
  const assetUrl = useMemo(() => assetUrlFor(guideId), [guideId]);

  const view = (tool !== 'crop' && crop) || { x: 0, y: 0, ...image };
  const zoom = useZoom(area, picture, view);
  const viewport = { view, zoom };
  const stage: Stage = { image, imageUrl, k: 1 / zoom, show, ...usePendingCrop(image) };
  const typed = annotations.filter(hasText).find(({ id }) => id === editingText);

  useEffect(() => {
    if (picksWords(tool) && !ocr) void annotate().loadOcr();
  }, [tool, ocr]);

  function pointerOf(event: MouseEvent): Pointer {
    const box = event.currentTarget.getBoundingClientRect();
    return {
      at: toImage(viewport, { x: event.clientX - box.x, y: event.clientY - box.y }),
      client: { x: event.clientX, y: event.clientY },
      shift: event.shiftKey,
      ctrl: event.ctrlKey || event.metaKey,
      alt: event.altKey,
    };
  }

  function onPress(event: PointerEvent): void {
    pressStartedTyping.current = false;
    if (event.button > MIDDLE_BUTTON || editingText || gesture.current) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    const handle = (event.target as Element).closest<SVGElement>('[data-handle]')?.dataset.handle;
    gesture.current =
      event.button === MIDDLE_BUTTON || spaceHeld
        ? pan(stage, pointerOf(event), area.current as Element)
        : startGesture(stage, pointerOf(event), handle);
    pressStartedTyping.current = annotate().editingText !== null;
  }

  function onMove(event: PointerEvent): void {
    const pointer = pointerOf(event);
    // React would render a move only after the frame in which it arrives.
    if (gesture.current) flushSync(() => gesture.current?.move(pointer));
    else if (ocr && picksWords(tool)) {
      const word = wordAt(ocr.lines, pointer.at);
      if (word?.line !== hoverWord?.line || word?.index !== hoverWord?.index) setHoverWord(word);
    }
  }

  function onRelease(event: PointerEvent): void {
    const ended = gesture.current;
    gesture.current = null;
    show({});
    ended?.release(pointerOf(event));
  }

  function onDoubleClick(event: MouseEvent): void {
    const mark = tool === 'select' && topmostAt(annotations, pointerOf(event).at, REACH * stage.k);
    if (mark && hasText(mark) && !editingText) startTyping(mark.id);
  }

  return (
    <div ref={area} className="annotate-canvas" data-annotate-canvas>
      <div className="annotate-room" style={{ padding: PAD }}>
        <div className="annotate-picture" style={{ width: view.width * zoom, height: view.height * zoom }}>
          {/* biome-ignore lint/a11y/noStaticElementInteractions: the window has the keys for marks */}
          <div
            ref={picture}
            className="annotate-surface"
            style={{ cursor: spaceHeld || feedback.panning ? 'grab' : (CURSORS[tool] ?? 'crosshair') }}
            onPointerDown={onPress}
            // The press would take the focus from the text box that it, or the click before it, has just opened.
            onMouseDown={(event) =>
              (pressStartedTyping.current || event.detail > 1) && event.preventDefault()
            }
            onPointerMove={onMove}
            onPointerUp={onRelease}
            onPointerCancel={onRelease}
            onPointerLeave={() => setHoverWord(undefined)}
            onDoubleClick={onDoubleClick}
          >
            <AnnotatedImage
              imageUrl={imageUrl}
              {...image}
              annotations={typed ? annotations.filter((mark) => mark !== typed) : annotations}
              crop={view}
              assetUrl={assetUrl}
              look={look}
              alt="Screenshot being edited"
            />
            <Overlay stage={stage} view={view} feedback={feedback} hoverWord={hoverWord} />
          </div>
          {typed && <TextEditor key={typed.id} mark={typed} viewport={viewport} />}
        </div>
      </div>
    </div>
  );
}
