import type { BlurMark } from '@shared/annotations';
import { isPixelated } from './pixelate';
import type { RenderContext } from './renderContext';

interface BlurNodeProps {
  blur: BlurMark;
  context: RenderContext;
}

export function BlurNode({ blur, context }: BlurNodeProps) {
  return <g data-reason={blur.reason}>{content(blur, context)}</g>;
}

/** Every mode lays an opaque box down first: a screenshot may have see-through parts. */
function content(blur: BlurMark, context: RenderContext) {
  const { x, y, width, height } = blur;
  const box = { x, y, width, height };
  if (blur.mode === 'solid') return <rect {...box} fill="#111827" />;
  if (isPixelated(blur)) {
    const picture = context.pixelated.get(blur.id);
    return (
      <>
        <rect {...box} fill="#94a3b8" />
        {picture && (
          <image {...box} href={picture} preserveAspectRatio="none" style={{ imageRendering: 'pixelated' }} />
        )}
      </>
    );
  }
  return (
    <>
      <rect {...box} fill="#cbd5e1" />
      <svg {...box} viewBox={`${x} ${y} ${width} ${height}`} aria-hidden="true">
        <use href={`#${context.screenshotId}`} filter={`url(#${context.blurFilterId})`} />
      </svg>
      <rect {...box} fill="rgba(148,163,184,0.25)" />
    </>
  );
}
