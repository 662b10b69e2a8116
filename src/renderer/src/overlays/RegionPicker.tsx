import type { RegionPickerInit } from '@shared/capture/regionPicker';
import type { DipPoint, DipRect } from '@shared/geometry';
import { rectFromPoints } from '@shared/rects';
import { type PointerEvent, useEffect, useRef, useState } from 'react';
import { Button } from '@/components/ui/Button';
import { shortcutKey } from '@/lib/shortcutKey';
import { useWindowEvent } from '@/lib/useWindowEvent';
import './regionPicker.css';

const MIN_SIZE = 8;
/** The size label stands above the selection, but never above the screen. */
const LABEL_HEIGHT = 22;

const texts = {
  select: { hint: 'Drag to choose the area to capture', confirm: 'Use this area (Enter)' },
  simple: { hint: 'Drag to choose what to screenshot', confirm: 'Capture (Enter)' },
};

const isValid = (selection: DipRect | null): selection is DipRect =>
  selection !== null && selection.width >= MIN_SIZE && selection.height >= MIN_SIZE;

/** A frozen picture of the monitor, over which the person drags a rectangle. */
export function RegionPicker() {
  const [init, setInit] = useState<RegionPickerInit | null>(null);
  const [selection, setSelection] = useState<DipRect | null>(null);
  const pressed = useRef<DipPoint | null>(null);

  useEffect(() => {
    api.overlay.init().then((data) => {
      setInit(data);
      setSelection(data.initial);
    });
  }, []);

  const confirm = () => isValid(selection) && api.overlay.done(selection);
  const cancel = () => api.overlay.done(null);
  const takeAll = () => init?.mode === 'simple' && api.overlay.done('full');
  useWindowEvent('keydown', (event) => {
    if (event.key === 'Escape') cancel();
    // On a button it presses that one.
    if (event.key === 'Enter' && !(event.target instanceof HTMLButtonElement)) confirm();
    if (shortcutKey(event) === 'f') takeAll();
  });

  if (!init) return null;
  const { mode, imageUrl, scale } = init;
  return (
    <div
      className="region-picker"
      onPointerDown={(event) => {
        event.currentTarget.setPointerCapture(event.pointerId);
        pressed.current = pointOf(event);
        setSelection(null);
      }}
      onPointerMove={(event) => {
        if (pressed.current) setSelection(rectFromPoints(pressed.current, pointOf(event)));
      }}
      onPointerUp={() => {
        pressed.current = null;
      }}
    >
      <img src={imageUrl} alt="" draggable={false} onLoad={tellWhenDrawn} />
      {selection ? <Selection {...selection} scale={scale} /> : <div className="region-picker-dim" />}
      <div className="region-picker-bar" onPointerDown={(event) => event.stopPropagation()}>
        <span>{texts[mode].hint}</span>
        {mode === 'simple' && <Button onClick={takeAll}>Whole screen (F)</Button>}
        <Button onClick={cancel}>Cancel (Esc)</Button>
        <Button variant="primary" disabled={!isValid(selection)} onClick={confirm}>
          {texts[mode].confirm}
        </Button>
      </div>
    </div>
  );
}

/** The frame that shows the picture is on the screen when the one after it begins. */
function tellWhenDrawn(): void {
  requestAnimationFrame(() => requestAnimationFrame(() => api.overlay.ready()));
}

/** The pointer may leave the monitor during a drag; the selection stays on it. */
function pointOf({ clientX, clientY }: PointerEvent): DipPoint {
  return {
    x: Math.min(Math.max(clientX, 0), window.innerWidth),
    y: Math.min(Math.max(clientY, 0), window.innerHeight),
  };
}

function Selection({ x, y, width, height, scale }: DipRect & { scale: number }) {
  return (
    <>
      <div className="region-picker-selection" style={{ left: x, top: y, width, height }} />
      <div className="region-picker-size" style={{ left: x, top: Math.max(0, y - LABEL_HEIGHT) }}>
        {Math.round(width * scale)} × {Math.round(height * scale)}
      </div>
    </>
  );
}
