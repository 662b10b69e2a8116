import { captureMarkers } from '../../capture/markers';
import type { StepInput } from '../../library';
import type { RecordedClick } from '../../recording';
import type { ImportedImage } from '../document';
import type { DraftClick } from '../draft';
import { withinVideo } from './scenes';

const MERGE_SECONDS = 0.8;
const LEAD_SECONDS = 0.12;
const MAX_STEPS = 100;

export type ClickMarkers = Parameters<typeof captureMarkers>[1];
type ClickStepFields = Required<Pick<StepInput, 'click' | 'capture' | 'annotations'>>;

/** The clicks that become steps. A double click counts once. */
export function stepClicks(clicks: RecordedClick[]): RecordedClick[] {
  const kept: RecordedClick[] = [];
  for (const click of clicks.filter(({ t }) => Number.isFinite(t) && t >= 0).sort((a, b) => a.t - b.t)) {
    const last = kept.at(-1);
    if (!last || click.t - last.t >= MERGE_SECONDS) kept.push(click);
  }
  return kept.slice(0, MAX_STEPS);
}

/** Just before each click, while the screen does not yet show its effect. */
export const frameTimes = (clicks: RecordedClick[], duration: number) =>
  clicks.map(({ t }) => withinVideo(t - LEAD_SECONDS, duration));

export function clickStep(
  { fx, fy, app, window, url, element }: DraftClick,
  { width, height }: ImportedImage,
  markers: ClickMarkers | undefined,
  newId: () => string,
): ClickStepFields | null {
  if (!width || !height) return null;
  const toPixels = (across: number, down: number) => ({
    x: Math.round(across * width),
    y: Math.round(down * height),
  });
  const click = toPixels(fx, fy);
  const shares = element?.bounds;
  const bounds = shares
    ? {
        ...toPixels(shares.fx, shares.fy),
        width: Math.round(shares.fw * width),
        height: Math.round(shares.fh * height),
      }
    : null;
  const capture = {
    ...(app && { app }),
    ...(window && { window }),
    ...(url && { url }),
    ...(element && {
      element: {
        name: element.name,
        controlType: element.controlType,
        ...(bounds && { bounds }),
        isInPage: element.isInPage,
      },
    }),
  };
  return {
    click,
    capture: Object.keys(capture).length ? capture : null,
    annotations: markers ? captureMarkers(click, markers, newId, { bounds, image: { width, height } }) : [],
  };
}
