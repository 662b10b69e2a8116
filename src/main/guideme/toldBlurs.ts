import { randomUUID } from 'node:crypto';
import { type BlurMark, isBlur } from '@shared/annotations';
import type { RedactPreferences } from '@shared/capture/preferences';
import type { PhysicalRect } from '@shared/geometry';
import { centerOf, intersect } from '@shared/rects';
import { SENSITIVE_KINDS } from '@shared/sensitive';
import { localRect } from '../capture/area';
import { typedBlurs, withBlurs } from '../capture/blurs';
import type { NativeModule } from '../native';
import type { Scene } from './refreshRun';

const PASSWORDS_TIMEOUT_MS = 1500;

/** How the automatic blurs of a retaken screenshot are made: what was blurred before is, whatever the settings say now. */
export function redactLike(blurs: readonly BlurMark[], settings: RedactPreferences): RedactPreferences {
  const had = (reason: string) => blurs.some((blur) => blur.reason === reason);
  const kinds = SENSITIVE_KINDS.map(({ kind }) => [kind, settings.kinds[kind] || had(kind)] as const);
  return {
    enabled: settings.enabled || kinds.some(([kind]) => had(kind)),
    kinds: Object.fromEntries(kinds) as RedactPreferences['kinds'],
    passwordFields: settings.passwordFields || had('password'),
  };
}

/** Blurs over the sensitive text that the program itself tells, as a capture makes them. */
export async function toldBlurs(
  module: () => NativeModule,
  { click, element, window, passwords = [] }: Scene,
  area: PhysicalRect,
  redact: RedactPreferences,
): Promise<BlurMark[]> {
  if (!window) return [];
  const native = module();
  const point = click ?? centerOf(element ?? window.bounds);
  const [texts, shown] = await Promise.all([
    typedBlurs(native, { area, point, window: window.handle }, [], [], redact),
    redact.passwordFields
      ? (native.shownPasswords?.(window.handle, PASSWORDS_TIMEOUT_MS).catch(() => []) ?? [])
      : [],
  ]);
  const picture = { x: 0, y: 0, width: area.width, height: area.height };
  const fields = (redact.passwordFields ? [...passwords, ...shown] : []).flatMap((place): BlurMark[] => {
    const part = intersect(localRect(place, area), picture);
    return part ? [{ kind: 'blur', id: randomUUID(), ...part, reason: 'password' }] : [];
  });
  return withBlurs([], [...texts, ...fields]).filter(isBlur);
}
