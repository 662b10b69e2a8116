import type { Annotation } from '@shared/annotations';
import { isWhole } from '@shared/annotations/parts';
import type { Rect, Size } from '@shared/geometry';
import { growRect, intersect, rectFromPoints } from '@shared/rects';
import { drawArea } from './pixelate';
import { deviationOf } from './regionFinder';
import type { HiddenRegions } from './renderContext';

/** An excerpt of the screenshot as a data address, at its place in the screenshot. */
export interface ScreenshotPart extends Rect {
  href: string;
}

/** What a mark shows of the screenshot by itself; most marks only lie on top of it. */
function areaShownBy(mark: Annotation, hidden: HiddenRegions, screenshot: Size): Rect | null {
  switch (mark.kind) {
    case 'blur':
      return mark.mode === 'solid' || mark.mode === 'pixelate'
        ? null
        : growRect(mark, 3 * deviationOf(mark, hidden, screenshot));
    case 'highlight':
      return mark;
    case 'magnify':
      return mark.source;
    default:
      return null;
  }
}

/** Parts begin and end on this grid, so that a smaller drawing averages the same pixels as the whole would. */
const GRID = 8;

function onGrid({ x, y, width, height }: Rect): Rect {
  const start = (at: number) => (Math.floor(at / GRID) - 1) * GRID;
  const end = (at: number) => (Math.ceil(at / GRID) + 1) * GRID;
  return rectFromPoints({ x: start(x), y: start(y) }, { x: end(x + width), y: end(y + height) });
}

function isOpaque(context: CanvasRenderingContext2D): boolean {
  const { width, height } = context.canvas;
  const pixels = context.getImageData(0, 0, width, height).data;
  for (let alpha = 3; alpha < pixels.length; alpha += 4) if (pixels[alpha] !== 255) return false;
  return true;
}

/**
 * The parts of a screenshot that marks need to be drawn over it. Null when the whole serves better: where it
 * is see-through, parts on top of it would show twice, and many parts can be more than the whole.
 */
export function cutParts(
  screenshot: ImageBitmap,
  marks: readonly Annotation[],
  hidden: HiddenRegions,
): readonly ScreenshotPart[] | null {
  const whole = { x: 0, y: 0, width: screenshot.width, height: screenshot.height };
  const parts: ScreenshotPart[] = [];
  let room = whole.width * whole.height;
  for (const mark of marks.filter(isWhole)) {
    const shown = areaShownBy(mark, hidden, screenshot);
    const area = shown && intersect(whole, onGrid(shown));
    if (!area) continue;
    room -= area.width * area.height;
    const drawn = room < 0 ? null : drawArea(screenshot, area, area);
    if (!drawn || !isOpaque(drawn)) return null;
    parts.push({ ...area, href: drawn.canvas.toDataURL('image/png') });
  }
  return parts;
}
