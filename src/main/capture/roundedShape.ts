import type { DipRect, Size } from '@shared/geometry';

/** Shapes of windows with round corners, as the rectangles that are drawn of them. */

export function roundedBox(size: Size, radius: number): DipRect[] {
  const { width, height } = size;
  return [...roundedEnds(size, radius), { x: 0, y: radius, width, height: height - 2 * radius }];
}

/** Only the outline; its corners are as round as it is wide. */
export function roundedFrame(size: Size, border: number): DipRect[] {
  const side = { y: border, width: border, height: size.height - 2 * border };
  return [...roundedEnds(size, border), { x: 0, ...side }, { x: size.width - border, ...side }];
}

/** The rows at the top and the bottom that are as high as the corners, one by one. */
function roundedEnds({ width, height }: Size, radius: number): DipRect[] {
  return Array.from({ length: radius }, (_, y): DipRect[] => {
    const fromCentre = radius - y - 0.5;
    const x = Math.round(radius - Math.sqrt(radius ** 2 - fromCentre ** 2));
    const row = { x, width: width - 2 * x, height: 1 };
    return [
      { ...row, y },
      { ...row, y: height - 1 - y },
    ];
  }).flat();
}
