import type { Size } from '@shared/geometry';
import { imageInfo } from '@shared/imageInfo';
import type { JsonObject } from '@shared/json';
import type { LoadedPackage } from '../guidePackage';
import { unlessDamaged } from '../zip/archive';

/** Looks up the size of a screenshot by the path that a step names. Only clicks need it. */
export async function screenshotSizes(
  steps: readonly JsonObject[],
  image: LoadedPackage['image'],
): Promise<(path: string) => Size | null> {
  const sizes = new Map<string, Size | null>();
  for (const { path, interaction } of steps) {
    if (typeof path !== 'string' || !interaction || sizes.has(path)) continue;
    const bytes = await unlessDamaged(image(path));
    sizes.set(path, bytes && imageInfo(bytes));
  }
  return (path) => sizes.get(path) ?? null;
}
