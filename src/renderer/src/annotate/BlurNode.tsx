import type { BlurMark } from '@shared/annotations';
import { useId } from 'react';
import { COVER } from './pixelate';
import { deviationOf } from './regionFinder';
import type { RenderContext } from './renderContext';

interface BlurNodeProps {
  blur: BlurMark;
  context: RenderContext;
}

export function BlurNode({ blur, context }: BlurNodeProps) {
  const filter = useId();
  return <g data-reason={blur.reason}>{content(blur, context, filter)}</g>;
}

function content(blur: BlurMark, context: RenderContext, filter: string) {
  const { x, y, width, height } = blur;
  const box = { x, y, width, height };
  if (blur.mode === 'solid') return <rect {...box} fill="#111827" />;
  if (blur.mode === 'pixelate') {
    const picture = context.hidden.get(blur.id)?.copy;
    return picture ? (
      <image {...box} href={picture} preserveAspectRatio="none" style={{ imageRendering: 'pixelated' }} />
    ) : (
      <rect {...box} fill={COVER} />
    );
  }
  return (
    <>
      <filter id={filter} colorInterpolationFilters="sRGB">
        <feGaussianBlur stdDeviation={deviationOf(blur, context.hidden, context)} />
      </filter>
      <rect {...box} fill="#cbd5e1" />
      <svg {...box} viewBox={`${x} ${y} ${width} ${height}`} aria-hidden="true">
        <use href={`#${context.screenshotId}`} filter={`url(#${filter})`} />
      </svg>
      <rect {...box} fill="rgba(148,163,184,0.25)" />
    </>
  );
}
