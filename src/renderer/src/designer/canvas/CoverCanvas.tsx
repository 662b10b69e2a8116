import { safeColor } from '@shared/export/safeValues';
import type { CoverElement, TemplatePage } from '@shared/export/template';
import { pageMm } from '@shared/export/template/parts';
import type { Size } from '@shared/geometry';
import { type CSSProperties, type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { type CoverContent, CoverDrawing } from './CoverDrawing';
import { HANDLES } from './dragBox';
import { elementLabel } from './elements';
import { type CanvasEdits, useElementDrag } from './useElementDrag';
import { useElementKeys } from './useElementKeys';
import './coverCanvas.css';

const AREA_MARGIN = 48;
const MIN_PAGE_WIDTH = 120;
const PX_PER_MM = 96 / 25.4;
const PX_PER_PT = 96 / 72;
const LINE_HANDLES = ['e', 'w'] as const;

interface CoverCanvasProps extends CoverContent, CanvasEdits {
  selected: string | null;
  onEditText: (id: string) => void;
}

/** The cover as it prints, with its elements to select, move and resize. */
export function CoverCanvas({ template, values, sop, selected, onEditText, ...edits }: CoverCanvasProps) {
  const area = useRef<HTMLDivElement>(null);
  const page = useRef<HTMLFieldSetElement>(null);
  const { elements, background, pageBorder } = template.cover;
  const { border } = template.page;
  const current = elements.find(({ id }) => id === selected);
  const paper = pageMm(template.page);
  const box = useFittedPage(area, paper);
  const scale = box.width / (paper.width * PX_PER_MM);
  const { lines, begin, end, follow } = useElementDrag(page, elements, edits);
  useElementKeys(page, elements, current, edits, end);

  const clearSelection = () => {
    // A number box that is left hands its value to the selected element, so that comes first.
    page.current?.focus({ preventScroll: true });
    edits.onSelect(null);
  };

  return (
    <div ref={area} className="cover-canvas" onPointerDown={clearSelection} {...follow}>
      <fieldset
        ref={page}
        aria-label="Cover page"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it takes the keys for the selected element
        tabIndex={0}
        className="cover-canvas-page"
        style={{ ...box, background: safeColor(background, '#ffffff') }}
      >
        <CoverDrawing template={template} values={values} sop={sop} scale={scale} />
        {pageBorder && border.style !== 'none' && (
          <div className="cover-canvas-border" style={borderStyle(border, scale)} />
        )}
        {elements.map((element) => (
          <button
            key={element.id}
            type="button"
            aria-label={elementLabel(element)}
            aria-pressed={element === current}
            className="cover-canvas-hit"
            style={boxStyle(element, 10)}
            onPointerDown={(press) => begin(press, element, 'move')}
            onClick={() => edits.onSelect(element.id)}
            onDoubleClick={() => element.kind === 'text' && onEditText(element.id)}
          />
        ))}
        {current && (
          <div className="cover-canvas-frame" style={boxStyle(current, 2)}>
            {(current.kind === 'line' ? LINE_HANDLES : HANDLES).map((handle) => (
              <button
                key={handle}
                type="button"
                tabIndex={-1}
                aria-label={`Resize ${handle}`}
                data-handle={handle}
                onPointerDown={(press) => begin(press, current, handle)}
              />
            ))}
          </div>
        )}
        {lines.x.map((x) => (
          <div key={x} className="cover-canvas-snap" style={{ left: `${x}%`, width: 1 }} />
        ))}
        {lines.y.map((y) => (
          <div key={y} className="cover-canvas-snap" style={{ top: `${y}%`, height: 1 }} />
        ))}
      </fieldset>
      <p className="cover-canvas-hint">
        Drag to move · handles resize · Alt turns snapping off · Shift keeps one axis · arrows nudge
      </p>
    </div>
  );
}

/** The page's size on screen. */
function useFittedPage(area: RefObject<HTMLElement | null>, paper: Size): Size {
  const [room, setRoom] = useState<Size>({ width: 0, height: 0 });
  useLayoutEffect(() => {
    const element = area.current as HTMLElement;
    const measure = () =>
      setRoom({ width: element.clientWidth - AREA_MARGIN, height: element.clientHeight - AREA_MARGIN });
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    measure();
    return () => observer.disconnect();
  }, [area]);
  const shape = paper.width / paper.height;
  const width = Math.max(MIN_PAGE_WIDTH, Math.min(room.width, room.height * shape));
  return { width, height: width / shape };
}

/** A line has no height, so it gets `linePx` around itself. */
function boxStyle({ kind, x, y, w, h }: CoverElement, linePx: number): CSSProperties {
  const box = { left: `${x}%`, top: `${y}%`, width: `${w}%`, height: `${h}%` };
  return kind === 'line' ? { ...box, height: linePx, marginTop: -linePx / 2 } : box;
}

function borderStyle(
  { style, width, color, inset, radius }: TemplatePage['border'],
  scale: number,
): CSSProperties {
  return {
    inset: inset * PX_PER_MM * scale,
    borderStyle: style,
    borderWidth: Math.max(1, width * PX_PER_PT * scale),
    borderColor: safeColor(color, '#334155'),
    borderRadius: radius * PX_PER_MM * scale,
  };
}
