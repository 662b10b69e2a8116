import { unionRects } from '@shared/rects';
import type { PhysicalPoint, PhysicalRect } from '../../../types';

const WIDEST_PADDING = 12;

/**
 * How far from the told place the content of a holder really is, where a program tells it without the padding around it:
 * this shows as room that is left behind and below all parts.
 */
export function lostPadding(
  holder: PhysicalRect,
  parts: readonly PhysicalRect[],
  isList = false,
): PhysicalPoint {
  const shown = parts.filter(({ width, height }) => width > 0 && height > 0);
  const content = unionRects(shown);
  if (!content) return { x: 0, y: 0 };
  // The page of a stack and what it shows are one and the same, but count twice.
  if (content.width === holder.width && content.height === holder.height)
    return { x: holder.x - content.x, y: holder.y - content.y };
  const [before, above] = [content.x - holder.x, content.y - holder.y];
  const behind = holder.width - content.width - before;
  const below = holder.height - content.height - above;
  // Rows that keep a distance from both sides of a list keep as much from its top. What is left below is blank.
  const isSidebar = isList && above === 0 && before === behind && before > 0 && before <= WIDEST_PADDING;
  if (isSidebar) return { x: 0, y: before };
  // What is centred has the same room on all sides, and what fills its holder shows the padding alone.
  const padding = Math.min(behind - before, below - above) >> 1;
  return padding > 0 && padding <= WIDEST_PADDING ? { x: padding, y: padding } : { x: 0, y: 0 };
}
