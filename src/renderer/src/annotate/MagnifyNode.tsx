import type { MagnifyMark } from '@shared/annotations';
import { centerOf, growRect } from '@shared/rects';
import { useId } from 'react';
import type { RenderContext } from './renderContext';
import { Shadow } from './Shadow';

/** A round lens over an enlarged part of the screenshot. What is blurred stays blurred in it. */
export function MagnifyNode({ mark, context }: { mark: MagnifyMark; context: RenderContext }) {
  const clip = useId();
  const { x, y, width, height, source, border } = mark;
  const center = centerOf(mark);
  const lens = { cx: center.x, cy: center.y, rx: width / 2, ry: height / 2 };
  const zoom = { x: width / Math.max(1, source.width), y: height / Math.max(1, source.height) };
  return (
    <>
      <rect
        x={source.x}
        y={source.y}
        width={source.width}
        height={source.height}
        fill="none"
        stroke={border}
        strokeWidth={2}
        strokeDasharray="5 4"
      />
      <clipPath id={clip}>
        <ellipse {...lens} />
      </clipPath>
      <g clipPath={`url(#${clip})`}>
        <rect x={x} y={y} width={width} height={height} fill="#ffffff" />
        <g transform={`translate(${x} ${y}) scale(${zoom.x} ${zoom.y}) translate(${-source.x} ${-source.y})`}>
          <use href={`#${context.screenshotId}`} />
          <use href={`#${context.blursId}`} />
        </g>
      </g>
      <Shadow area={growRect(mark, 3)} on>
        <ellipse {...lens} fill="none" stroke={border} strokeWidth={3} />
      </Shadow>
    </>
  );
}
