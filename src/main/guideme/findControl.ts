import type { ImagePoint, PhysicalPoint, PhysicalRect, Size } from '@shared/geometry';
import type { GuideMeStep } from '@shared/guideme';
import { pickTarget } from '@shared/guideme/target';
import { centerOf, sameRect } from '@shared/rects';
import type { NativeElement, NativeModule } from '../native';

const TIMEOUT_MS = 1500;
/** A list can have as many equal buttons as rows. */
const MOST_CANDIDATES = 60;

type Searched = Pick<GuideMeStep, 'target' | 'recordedSize' | 'recordedPlace'>;

/** Where the control is on the screen now, or null. `last` is where the search before found it. */
export async function findControl(
  native: NativeModule,
  { target, recordedSize, recordedPlace }: Searched,
  pictureSize: () => Promise<Size | null>,
  last: PhysicalRect | null,
): Promise<PhysicalRect | null> {
  if (!target) return null;
  const { name, controlType, app, isInBrowser } = target;
  const program = app ? { processName: app, isBrowser: isInBrowser } : undefined;
  const found = await native.findElements(name, controlType, MOST_CANDIDATES, TIMEOUT_MS, program);
  const isOneOf = found.length > 1 && recordedPlace;
  const best = isOneOf
    ? pickTarget(await placeAll(native, found, recordedPlace, await pictureSize()), recordedSize)
    : pickTarget(found, recordedSize);
  if (best || !last) return best?.bounds ?? null;
  // In a busy program a search can run out of time. The ring would flicker, and a click on it go unnoticed.
  const there = await controlAt(native, centerOf(last));
  const same = there && (there.label || there.name) === name && there.controlType === controlType;
  return same ? there.bounds : null;
}

/** Whether a click means the control, as one on the words beside a check box does. */
export async function meansControl(
  native: NativeModule,
  control: PhysicalRect,
  point: PhysicalPoint,
): Promise<boolean> {
  const there = await controlAt(native, point);
  return there !== null && sameRect(there.bounds, control);
}

const controlAt = (native: NativeModule, { x, y }: PhysicalPoint) =>
  native.elementFromPoint({ x: Math.round(x), y: Math.round(y) }, TIMEOUT_MS);

/** How far each is from the recorded place. The screenshot showed its window, or the whole monitor. */
function placeAll(
  native: NativeModule,
  found: readonly NativeElement[],
  recorded: ImagePoint,
  picture: Size | null,
) {
  return Promise.all(
    found.map(async ({ bounds }) => {
      const center = centerOf(bounds);
      const { bounds: monitor } = await native.monitorFromPoint(center);
      const showsMonitor = picture?.width === monitor.width && picture.height === monitor.height;
      const window = showsMonitor ? null : await native.windowFromPoint(center);
      const frame = window?.bounds ?? monitor;
      return { bounds, away: Math.hypot(bounds.x - frame.x - recorded.x, bounds.y - frame.y - recorded.y) };
    }),
  );
}
