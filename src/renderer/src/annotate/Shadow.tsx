import type { Rect } from '@shared/geometry';
import { growRect } from '@shared/rects';
import { type ReactNode, useId } from 'react';

interface ShadowProps {
  /** Where the mark is, with its lines. */
  area: Rect;
  /** Undefined leaves the mark as it is. */
  on?: boolean;
  children: ReactNode;
}

/** How far the shadow can be seen past the mark. */
const REACH = 12;

/**
 * A soft shadow under a mark. The filter gets its area in pixels: as a share of the mark's box it would cut
 * off thick strokes, and level lines, whose box has no height, would vanish.
 */
export function Shadow({ area, on, children }: ShadowProps) {
  const id = useId();
  if (!on) return children;
  return (
    <>
      <filter
        id={id}
        filterUnits="userSpaceOnUse"
        colorInterpolationFilters="sRGB"
        {...growRect(area, REACH)}
      >
        <feDropShadow dx={0} dy={2} stdDeviation={3} floodColor="#0f172a" floodOpacity={0.35} />
      </filter>
      <g filter={`url(#${id})`}>{children}</g>
    </>
  );
}
