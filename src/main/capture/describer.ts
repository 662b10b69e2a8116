import { setTimeout } from 'node:timers/promises';
import { type CapturePreferences, enabledKinds } from '@shared/capture/preferences';
import { editTitle, stepTitle, typedTitle } from '@shared/capture/stepTitles';
import type { PhysicalPoint, PhysicalRect } from '@shared/geometry';
import type { StepInput } from '@shared/library';
import { detectSensitive, maskSensitive } from '@shared/sensitive';
import { withoutSensitiveValues } from '@shared/sensitive/addressValues';
import type { HookEvent, NativeElement, NativeModule, NativeWindow } from '../native';
import { localPoint } from './area';
import { locateLate, type Shot, type TypedValue, typedBlurs, withBlurs } from './blurs';
import { type Action, decorate } from './decorate';

export const ELEMENT_TIMEOUT_MS = 1500;
const LONGEST_END_MS = 1500;

interface Seen {
  element?: NativeElement | null;
  window?: NativeWindow | null;
  url?: string;
}

interface Request {
  area: PhysicalRect;
  /** Where the pointer is. */
  point: PhysicalPoint;
  window: NativeWindow | null;
  /** Whether the person shows something with the pointer. */
  pointing: boolean;
}

export const hiddenKinds = ({ redact }: CapturePreferences) =>
  redact.enabled ? enabledKinds(redact.kinds) : [];

/** Cells of tables, mails and accounts are named after just what is blurred in the picture. */
export function withoutSecrets({ element, window, url }: Seen, settings: CapturePreferences): Seen {
  const kinds = hiddenKinds(settings);
  const mask = (text: string) => maskSensitive(withoutSensitiveValues(text, kinds), kinds).text;
  return {
    element: element && { ...element, name: mask(element.name), label: mask(element.label) },
    window: window && { ...window, title: mask(window.title) },
    url: url && withoutSensitiveValues(url, kinds),
  };
}

/** Puts the actions of one capture into words and marks. */
export class StepDescriber {
  /** All the sensitive text typed so far. */
  readonly typedSensitive: TypedValue[] = [];
  private lastShot: Shot | null = null;

  constructor(private readonly native: NativeModule) {}

  async click(event: HookEvent, settings: CapturePreferences): Promise<StepInput> {
    const { area, x, y, button } = event;
    const passwords = await this.passwordsOf(event);
    const { element, window, url } = withoutSecrets(event, settings);
    const point = { x, y };
    const action = { area, point: localPoint(point, area), element, window, url, passwords };
    return {
      title: stepTitle(settings.autoTitles, element?.label, button),
      ...(await this.mark({ area, point, window: window?.handle }, action, settings)),
    };
  }

  /** Without `keepText` the step only tells that something was typed. */
  async typing(event: HookEvent, settings: CapturePreferences, keepText: boolean): Promise<StepInput> {
    const { area, x, y, secret, endKey = null } = event;
    const passwords = await this.passwordsOf(event);
    const { element, window, url } = withoutSecrets(event, settings);
    const kinds = hiddenKinds(settings);
    const typedText = secret || !keepText ? undefined : event.typedText;
    const text = typedText === undefined ? null : maskSensitive(typedText, kinds).text;
    const matches = detectSensitive(typedText ?? '', kinds);
    for (const { text, kind } of matches) {
      if (this.typedSensitive.some((known) => known.text === text)) continue;
      this.typedSensitive.push({ text, kind, window: window?.handle });
    }

    const point = { x, y };
    const action: Action = {
      area,
      // Where no field is known, the last click may have been meant for another one.
      point: element ? localPoint(point, area) : null,
      element,
      window,
      url,
      typed: { text, secret, endKey },
      typedKind: matches[0]?.kind,
      passwords,
    };
    const shot = { area, point, window: window?.handle, eventId: event.hasFrame ? event.id : undefined };
    const fresh = matches.map((match) => match.text);
    return {
      title:
        text === null && !secret
          ? editTitle(element?.label, endKey)
          : typedTitle(settings.autoTitles, text, element?.label, endKey),
      ...(await this.mark(shot, action, settings, fresh)),
    };
  }

  /** A step that the person asked for without a click. */
  async request(
    { area, point, window: used, pointing }: Request,
    settings: CapturePreferences,
  ): Promise<StepInput> {
    const [found, passwords] = await Promise.all([
      pointing ? this.native.elementFromPoint(point, ELEMENT_TIMEOUT_MS).catch(() => null) : null,
      this.passwordsIn(used),
    ]);
    const { element, window } = withoutSecrets({ element: found, window: used }, settings);
    const marked = pointing && settings.hotkeyMarksCursor ? localPoint(point, area) : null;
    return {
      title: stepTitle(settings.autoTitles, element?.label, 'hotkey'),
      ...(await this.mark(
        { area, point, window: window?.handle },
        { area, point: marked, element, window, passwords },
        settings,
      )),
    };
  }

  /** A picture that is taken after the action shows what the action has revealed, too. */
  private async passwordsOf({ passwords = [], hasFrame, window }: HookEvent): Promise<PhysicalRect[]> {
    return hasFrame ? passwords : [...passwords, ...(await this.passwordsIn(window))];
  }

  private async passwordsIn(window: Seen['window']): Promise<PhysicalRect[]> {
    if (!window || !this.native.shownPasswords) return [];
    return this.native.shownPasswords(window.handle, ELEMENT_TIMEOUT_MS).catch(() => []);
  }

  /**
   * No later step makes up for what the program did not tell in time for the last one. Nobody waits long for that: it may
   * still answer before the pictures are searched at the end.
   */
  async end({ redact }: CapturePreferences): Promise<void> {
    if (!this.lastShot) return;
    const late = locateLate(this.native, this.lastShot, redact);
    await Promise.race([late, setTimeout(LONGEST_END_MS, undefined, { ref: false })]);
  }

  /** The marks of the action, with blurs over the sensitive text around it. */
  private async mark(shot: Shot, action: Action, settings: CapturePreferences, fresh: string[] = []) {
    this.lastShot = shot;
    const blurs = await typedBlurs(this.native, shot, this.typedSensitive, fresh, settings.redact);
    const decoration = decorate(action, settings);
    return { ...decoration, annotations: withBlurs(decoration.annotations, blurs) };
  }
}
