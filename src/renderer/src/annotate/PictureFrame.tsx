import { type FrameBox, frameBackground, type ImageFrame } from '@shared/annotations/imageLook';
import { useId } from 'react';

const WINDOW_DOTS = ['#ef4444', '#f59e0b', '#22c55e'];

interface PictureFrameProps {
  frame: ImageFrame;
  layout: FrameBox;
}

/** What shows round a framed screenshot, which is drawn on top of it. */
export function PictureFrame({ frame, layout }: PictureFrameProps) {
  const { outer, inner, radius } = layout;
  return (
    <g data-frame={frame.style}>
      {frame.style === 'border' ? (
        <rect {...outer} rx={radius + inner.x - outer.x} fill="#cbd5e1" />
      ) : (
        <Card frame={frame} layout={layout} />
      )}
    </g>
  );
}

/** The screenshot as a card on a coloured background, with a title bar when it stands for a window. */
function Card({ frame, layout: { outer, inner, bar, radius } }: PictureFrameProps) {
  const id = useId();
  const [from, to] = frameBackground(frame.background).colors;
  const card = { ...inner, y: inner.y - bar, height: inner.height + bar };
  return (
    <>
      <linearGradient id={`${id}-fill`} x1={0} y1={0} x2={1} y2={1}>
        <stop offset={0} stopColor={from} />
        <stop offset={1} stopColor={to} />
      </linearGradient>
      <filter
        id={`${id}-shadow`}
        x="-10%"
        y="-10%"
        width="120%"
        height="125%"
        colorInterpolationFilters="sRGB"
      >
        <feDropShadow
          dx={0}
          dy={Math.max(2, outer.width / 160)}
          stdDeviation={Math.max(3, outer.width / 90)}
          floodColor="#0f172a"
          floodOpacity={0.28}
        />
      </filter>
      <rect {...outer} fill={`url(#${id}-fill)`} />
      <rect {...card} rx={radius} fill="#ffffff" filter={frame.shadow ? `url(#${id}-shadow)` : undefined} />
      {frame.style === 'window' && (
        <>
          <rect {...card} height={bar + radius} rx={radius} fill="#e2e8f0" />
          {WINDOW_DOTS.map((color, i) => (
            <circle
              key={color}
              cx={inner.x + bar * (0.7 + 0.6 * i)}
              cy={inner.y - bar / 2}
              r={bar * 0.17}
              fill={color}
            />
          ))}
        </>
      )}
    </>
  );
}
