import type { DipRect, Size } from '@shared/geometry';

/** Shapes of windows with round corners, as the rectangles that are drawn of them. */

export function roundedBox(size: Size, radius: number): DipRect[] {
  const { width, height } = size;
  return [...roundedEnds(size, radius), { x: 0, y: radius, width, height: height - 2 * radius }];
}

/** Only the outline; its corners are at least as round as it is wide. */
export function roundedFrame(size: Size, border: number, radius = border): DipRect[] {
  const inner = radius - border;
  const corners = roundedEnds(size, radius).flatMap((row) => {
    const depth = Math.min(row.y, size.height - 1 - row.y) - border;
    if (depth < 0) return [row];
    const width = border + cornerInset(inner, depth) - row.x;
    return [
      { ...row, width },
      { ...row, x: size.width - row.x - width, width },
    ];
  });
  const side = { y: radius, width: border, height: size.height - 2 * radius };
  return [...corners, { x: 0, ...side }, { x: size.width - border, ...side }];
}

/** How far a round corner is from the side in this row. */
function cornerInset(radius: number, row: number): number {
  return Math.round(radius - Math.sqrt(radius ** 2 - (radius - row - 0.5) ** 2));
}

/** The rows at the top and the bottom that are as high as the corners, one by one. */
function roundedEnds({ width, height }: Size, radius: number): DipRect[] {
  return Array.from({ length: radius }, (_, y): DipRect[] => {
    const x = cornerInset(radius, y);
    const row = { x, width: width - 2 * x, height: 1 };
    return [
      { ...row, y },
      { ...row, y: height - 1 - y },
    ];
  }).flat();
}
