import type { CaptureTarget } from '@shared/capture';
import type { ImagePoint, ImageRect, PhysicalPoint, PhysicalRect } from '@shared/geometry';
import { intersect } from '@shared/rects';
import type { NativeModule, NativeWindow } from '../native';

/** What a screenshot of an action at this point, in this window, shows. The click hook follows the same rule. */
export async function resolveArea(
  native: NativeModule,
  { area, region }: CaptureTarget,
  point: PhysicalPoint,
  window: NativeWindow | null,
): Promise<PhysicalRect> {
  if (area === 'region' && region) return region;
  const { bounds } = await native.monitorFromPoint(point);
  return (area === 'window' && window && intersect(window.bounds, bounds)) || bounds;
}

/** The point in the screenshot of an area, or null when it lies outside. */
export function localPoint(point: PhysicalPoint, area: PhysicalRect): ImagePoint | null {
  const x = point.x - area.x;
  const y = point.y - area.y;
  return x >= 0 && y >= 0 && x < area.width && y < area.height ? { x, y } : null;
}

/** A rectangle of the screen in pixels of an area's screenshot, where it may reach past the edges. */
export function localRect({ x, y, width, height }: PhysicalRect, area: PhysicalRect): ImageRect {
  return { x: x - area.x, y: y - area.y, width, height };
}
