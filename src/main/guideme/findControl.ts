import type { PhysicalRect, Size } from '@shared/geometry';
import type { GuideMeTarget } from '@shared/guideme';
import { pickTarget } from '@shared/guideme/target';
import { centerOf } from '@shared/rects';
import type { NativeModule } from '../native';

const TIMEOUT_MS = 1500;
const MOST_CANDIDATES = 5;

/** Where the control is on the screen now, or null. `last` is where the search before found it. */
export async function findControl(
  native: NativeModule,
  { name, controlType }: GuideMeTarget,
  recordedSize: Size | null,
  last: PhysicalRect | null,
): Promise<PhysicalRect | null> {
  const found = await native.findElements(name, controlType, MOST_CANDIDATES, TIMEOUT_MS);
  const best = pickTarget(found, recordedSize);
  if (best || !last) return best?.bounds ?? null;
  // In a busy program a search can run out of time. The ring would flicker, and a click on it go unnoticed.
  const { x, y } = centerOf(last);
  const there = await native.elementFromPoint({ x: Math.round(x), y: Math.round(y) }, TIMEOUT_MS);
  const same = there && (there.label || there.name) === name && there.controlType === controlType;
  return same ? there.bounds : null;
}
