import type { Annotation } from '@shared/annotations';
import { bounds, bubbleBox, resizable } from '@shared/annotations/geometry';
import { HANDLES, type Handle, handlePoint } from '@shared/annotations/handles';
import type { ImagePoint, ImageRect } from '@shared/geometry';
import { squareAround } from '@shared/rects';

/** The overlay lies on the screenshot, so its colours do not follow the theme. */
export const ACCENT = '#2f7cf6';
export const FAINT_ACCENT = 'rgba(47,124,246,0.08)';

const HANDLE_CURSORS: Record<Handle, string> = {
  nw: 'nwse-resize',
  se: 'nwse-resize',
  ne: 'nesw-resize',
  sw: 'nesw-resize',
  n: 'ns-resize',
  s: 'ns-resize',
  e: 'ew-resize',
  w: 'ew-resize',
};

const CORNERS: readonly Handle[] = ['nw', 'ne', 'se', 'sw'];

interface BoxHandlesProps {
  box: ImageRect;
  k: number;
  /** Before each direction in the handles' names. */
  prefix?: string;
  directions?: readonly Handle[];
}

export function BoxHandles({ box, k, prefix = '', directions = HANDLES }: BoxHandlesProps) {
  return directions.map((direction) => (
    <rect
      key={direction}
      data-handle={prefix + direction}
      {...squareAround(handlePoint(box, direction), 9 * k)}
      rx={2 * k}
      fill="#ffffff"
      stroke={ACCENT}
      strokeWidth={1.5 * k}
      cursor={HANDLE_CURSORS[direction]}
    />
  ));
}

function RoundHandle({ name, x, y, k }: ImagePoint & { name: string; k: number }) {
  return (
    <circle
      data-handle={name}
      cx={x}
      cy={y}
      r={5.4 * k}
      fill="#ffffff"
      stroke={ACCENT}
      strokeWidth={2 * k}
      cursor="move"
    />
  );
}

export function MarkHandles({ mark, k }: { mark: Annotation; k: number }) {
  return (
    <>
      {mark.kind === 'arrow' && (
        <>
          <RoundHandle name="p1" x={mark.x1} y={mark.y1} k={k} />
          <RoundHandle name="p2" x={mark.x2} y={mark.y2} k={k} />
        </>
      )}
      {mark.kind === 'callout' && <RoundHandle name="tail" x={mark.tailX} y={mark.tailY} k={k} />}
      {mark.kind === 'magnify' && (
        <>
          <rect
            data-handle="source"
            {...mark.source}
            fill={FAINT_ACCENT}
            stroke={ACCENT}
            strokeWidth={1.5 * k}
            cursor="move"
          />
          <BoxHandles box={mark.source} k={k} prefix="source-" directions={['se']} />
        </>
      )}
      {resizable(mark) && (
        <BoxHandles
          box={mark.kind === 'callout' ? bubbleBox(mark) : bounds(mark)}
          k={k}
          directions={mark.kind === 'pen' ? CORNERS : HANDLES}
        />
      )}
    </>
  );
}
