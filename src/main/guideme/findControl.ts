import type { OcrLine } from '@shared/capture';
import type { ImagePoint, ImageRect, PhysicalPoint, PhysicalRect, Size } from '@shared/geometry';
import type { GuideMeStep } from '@shared/guideme';
import { recordedAmong } from '@shared/guideme/equalControls';
import { sameSized } from '@shared/guideme/target';
import { centerOf, sameRect } from '@shared/rects';
import { localRect } from '../capture/area';
import type { NativeElement, NativeModule, ShownElement } from '../native';

const TIMEOUT_MS = 1500;
/** A list can have as many equal buttons as rows. */
const MOST_CANDIDATES = 60;

type Searched = Pick<GuideMeStep, 'target' | 'recordedSize' | 'recordedPlace'>;

/** The picture in which the control was recorded. */
export interface Screenshot {
  size: Size | null;
  /** Null while it has yet to be read. */
  lines: OcrLine[] | null;
}

/** Where the control is on the screen now, or null. `last` is where the search before found it. */
export async function findControl(
  native: NativeModule,
  { target, recordedSize, recordedPlace }: Searched,
  screenshot: () => Promise<Screenshot>,
  last: PhysicalRect | null,
): Promise<PhysicalRect | null> {
  if (!target) return null;
  const { name, controlType, app, isInBrowser, isInPage } = target;
  const program = app ? { processName: app, isBrowser: isInBrowser } : undefined;
  // A page's "Close" must never lead to that of the browser's tab.
  const canBeRecorded = (element: NativeElement) =>
    isInPage === undefined || element.isInPage === undefined || element.isInPage === isInPage;
  const named = await native.findElements(name, controlType, MOST_CANDIDATES, TIMEOUT_MS, program);
  const found = named.filter(canBeRecorded);
  const equal = sameSized(found, recordedSize);
  const recorded = recordedSize && recordedPlace && { ...recordedSize, ...recordedPlace };
  const best =
    equal.length > 1 && recorded
      ? await recordedOf(native, equal, controlType, recorded, await screenshot(), last)
      : equal[0]?.bounds;
  if (best) return best;
  if (!last || found.some(({ bounds }) => sameRect(bounds, last))) return null;
  // In a busy program a search can run out of time. The ring would flicker, and a click on it go unnoticed.
  const there = await controlAt(native, centerOf(last));
  const isNamed = there && (there.label || there.name) === name && there.controlType === controlType;
  return isNamed && canBeRecorded(there) ? there.bounds : null;
}

/** Of the equal controls in each window the recorded one, and of these the one nearest to the recorded place. */
async function recordedOf(
  native: NativeModule,
  equal: readonly ShownElement[],
  controlType: string,
  recorded: ImageRect,
  { size, lines }: Screenshot,
  last: PhysicalRect | null,
): Promise<PhysicalRect | undefined> {
  if (!lines) return undefined;
  const windows = new Map(equal.map(({ window }) => [window.handle, window]));
  const searches = [...windows.values()].map(async ({ handle, bounds: window }) => {
    const inside = equal.filter((element) => element.window.handle === handle);
    const { bounds: monitor } = await native.monitorFromPoint(centerOf(inside[0]!.bounds));
    // The screenshot showed the window, or the whole monitor.
    const frame = size?.width === monitor.width && size.height === monitor.height ? monitor : window;
    const controls = inside.map(({ bounds }) => ({ place: bounds, bounds: localRect(bounds, frame) }));
    const told = inside.length > 1 ? await native.placedTexts(handle, controlType, TIMEOUT_MS) : [];
    const texts = told.map(({ text, bounds }) => ({ text, bounds: localRect(bounds, frame) }));
    const isUntold = inside.length > 1 && texts.length === 0;
    // A busy program is asked again by the next search. Until then, its place alone could be another row's.
    const found = isUntold
      ? controls.find(({ place }) => sameRect(place, last))
      : recordedAmong(controls, texts, { bounds: recorded, lines });
    return found ? [{ ...found, away: distance(found.bounds, recorded) }] : [];
  });
  const found = (await Promise.all(searches)).flat();
  return found.sort((one, other) => one.away - other.away)[0]?.place;
}

const distance = (one: ImagePoint, other: ImagePoint) => Math.hypot(one.x - other.x, one.y - other.y);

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
