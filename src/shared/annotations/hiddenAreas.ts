import type { Rect } from '../geometry';
import type { Step } from '../records';
import { intersect, rectsIntersect, wholePixels } from '../rects';
import { type BlurMark, isAnnotation, isBlur, type MagnifyMark } from '.';
import { isWhole } from './parts';

export type HiddenArea = Rect & Pick<BlurMark, 'mode'> & { isCropped?: true };

/** Pictures are smaller. */
const FAR = 100_000;

/** A lens is round: so many rows follow its outline closely enough to show no letter beside it. */
const LENS_ROWS = 32;

/**
 * What a picture holds and its step does not show: what lies under blurs, and outside the crop unless a magnifier shows
 * it. Pixels and text that leave the library both go by this.
 */
export function hiddenAreas({ annotations, crop }: Pick<Step, 'annotations' | 'crop'>): HiddenArea[] {
  const marks = annotations.filter(isAnnotation).filter(isWhole);
  const blurs = marks.filter(isBlur);
  if (!crop) return blurs;
  const magnified = marks.flatMap((mark) => (mark.kind === 'magnify' ? shownBy(mark, crop) : []));
  const cropped = magnified.reduce(without, around(wholePixels(crop), { y: 0, height: FAR }));
  return [
    ...blurs,
    ...cropped.map((area) => ({ ...area, mode: 'solid' as const, isCropped: true as const })),
  ];
}

/** The parts of the screenshot that the lens shows, as far as the lens itself lies within the crop. */
function shownBy({ source, ...lens }: MagnifyMark, crop: Rect): Rect[] {
  const scale = { x: Math.max(1, source.width) / lens.width, y: Math.max(1, source.height) / lens.height };
  const height = lens.height / LENS_ROWS;
  const rows = Array.from({ length: LENS_ROWS }, (_, row) => {
    const fromMiddle = Math.min(...[row, row + 1].map((edge) => Math.abs((2 * edge) / LENS_ROWS - 1)));
    const width = lens.width * Math.sqrt(1 - fromMiddle ** 2);
    return { x: lens.x + (lens.width - width) / 2, y: lens.y + row * height, width, height };
  });
  return rows
    .flatMap((row) => intersect(row, crop) ?? [])
    .map((part) => ({
      x: source.x + (part.x - lens.x) * scale.x,
      y: source.y + (part.y - lens.y) * scale.y,
      width: part.width * scale.x,
      height: part.height * scale.y,
    }));
}

function without(areas: Rect[], shown: Rect): Rect[] {
  const hole = wholePixels(shown);
  return areas.flatMap((area) =>
    rectsIntersect(area, hole) ? around(hole).flatMap((part) => intersect(part, area) ?? []) : area,
  );
}

/** What lies above, below and on both sides. `beside` tells how far up and down the sides reach. */
function around(hole: Rect, beside: Pick<Rect, 'y' | 'height'> = hole): Rect[] {
  const { x, y, width, height } = hole;
  return [
    { x: 0, y: 0, width: FAR, height: y },
    { x: 0, y: y + height, width: FAR, height: FAR },
    { x: 0, y: beside.y, width: x, height: beside.height },
    { x: x + width, y: beside.y, width: FAR, height: beside.height },
  ].filter((area) => area.width > 0 && area.height > 0);
}
