import type { Annotation } from '../annotations';
import type { ImagePoint, ImageRect, Size } from '../geometry';
import { growRect } from '../rects';
import type { CapturePreferences } from './preferences';

/** Room between a control and the outline around it, in image pixels. */
export const OUTLINE_PAD = 4;

const MIN_SIDE = 6;
const MAX_SHARE = 0.6;

/** The bounds when an outline around them would point something out, else null. */
export function usableOutline(bounds: ImageRect | null, image: Size): ImageRect | null {
  if (!bounds || bounds.width < MIN_SIDE || bounds.height < MIN_SIDE) return null;
  if (bounds.width > MAX_SHARE * image.width || bounds.height > MAX_SHARE * image.height) return null;
  const inside =
    bounds.x >= 0 &&
    bounds.y >= 0 &&
    bounds.x + bounds.width <= image.width &&
    bounds.y + bounds.height <= image.height;
  return inside ? bounds : null;
}

/** The marks that show on a screenshot where the person acted. */
export function captureMarkers(
  point: ImagePoint | null,
  { markClick, showCursor }: Pick<CapturePreferences, 'markClick' | 'showCursor'>,
  newId: () => string,
  element?: { bounds: ImageRect | null; image: Size },
): Annotation[] {
  if (!point) return [];
  const marks: Annotation[] = [];
  if (markClick.enabled) {
    const { shape, size, color, borderColor } = markClick;
    const outline = shape === 'outline' && element ? usableOutline(element.bounds, element.image) : null;
    marks.push(
      outline
        ? {
            kind: 'click-marker',
            id: newId(),
            ...growRect(outline, OUTLINE_PAD),
            shape: 'outline',
            size,
            fill: 'transparent',
            stroke: borderColor,
          }
        : {
            kind: 'click-marker',
            id: newId(),
            x: point.x,
            y: point.y,
            shape: shape === 'rect' ? 'rect' : 'circle',
            size,
            fill: color,
            stroke: borderColor,
          },
    );
  }
  if (showCursor.enabled) {
    marks.push({ kind: 'cursor', id: newId(), x: point.x, y: point.y, cursor: showCursor.type });
  }
  return marks;
}
