import { randomUUID } from 'node:crypto';
import type { Annotation, BlurMark, BlurReason } from '@shared/annotations';
import type { CaptureDetails } from '@shared/capture';
import { captureMarkers, usableOutline } from '@shared/capture/markers';
import type { CapturePreferences } from '@shared/capture/preferences';
import type { ImagePoint, ImageRect, PhysicalRect, Size } from '@shared/geometry';
import type { StepInput } from '@shared/library';
import { intersect } from '@shared/rects';
import type { SensitiveKind } from '@shared/sensitive';
import type { NativeElement, NativeWindow } from '../native';
import { localRect } from './area';
import { withBlurs } from './blurs';

/** What a person did, as far as it is known. */
export interface Action {
  /** What the screenshot shows. */
  area: PhysicalRect;
  /** Null when it happened outside of that, or is not to be shown. */
  point: ImagePoint | null;
  element?: NativeElement | null;
  window?: NativeWindow | null;
  url?: string;
  typed?: CaptureDetails['typed'];
  /** What kind of sensitive text was typed. */
  typedKind?: SensitiveKind;
  /** Where the window has filled fields for passwords. */
  passwords?: PhysicalRect[];
}

type Decoration = Required<Pick<StepInput, 'click' | 'capture'>> & { annotations: Annotation[] };

/** The marks on an action's screenshot, and the notes that go with it. */
export function decorate(action: Action, settings: CapturePreferences): Decoration {
  const { area, point, element } = action;
  const bounds = element?.bounds.width ? localRect(element.bounds, area) : null;
  const annotations = captureMarkers(point, settings, randomUUID, { bounds, image: area });
  const reason = hiddenFor(action, settings);
  // A blur over all of a long text would hide too much, but nothing of a password may show.
  const text = element?.textBounds ? localRect(element.textBounds, area) : bounds;
  const field = reason === 'password' ? partIn(area, text) : usableOutline(text, area);
  if (reason && field) annotations.push(blurOver(field, reason));
  const passwords = settings.redact.passwordFields ? (action.passwords ?? []) : [];
  const hidden = passwords.flatMap((place) => partIn(area, localRect(place, area)) ?? []);
  const blurs = hidden.map((part) => blurOver(part, 'password'));
  return {
    click: point,
    annotations: withBlurs(annotations, blurs),
    capture: captureDetails(action, bounds, settings.recordContext),
  };
}

const partIn = ({ width, height }: Size, bounds: ImageRect | null) =>
  bounds && intersect(bounds, { x: 0, y: 0, width, height });

function hiddenFor({ element, typedKind }: Action, { redact }: CapturePreferences): BlurReason | null {
  if (element?.isPassword && redact.passwordFields) return 'password';
  return (redact.enabled && typedKind) || null;
}

function blurOver({ x, y, width, height }: ImageRect, reason: BlurReason): BlurMark {
  return { kind: 'blur', id: randomUUID(), x, y, width, height, reason };
}

function captureDetails(
  { element, window, url, typed }: Action,
  bounds: ImageRect | null,
  recordContext: boolean,
): CaptureDetails | null {
  if (!recordContext) return typed ? { typed } : null;
  const details: CaptureDetails = {
    app: element?.processName || window?.processName,
    window: window?.title,
    url,
    element: element
      ? {
          name: element.label || element.name,
          controlType: element.controlType,
          bounds: bounds ?? undefined,
          isInPage: element.isInPage,
        }
      : undefined,
    typed,
  };
  return Object.fromEntries(Object.entries(details).filter(([, value]) => value));
}
