import { randomUUID } from 'node:crypto';
import { type Annotation, type BlurMark, isBlur } from '@shared/annotations';
import { enabledKinds, type RedactPreferences } from '@shared/capture/preferences';
import type { PhysicalPoint, PhysicalRect } from '@shared/geometry';
import { covers, growRect, intersect } from '@shared/rects';
import { detectSensitive, type SensitiveKind } from '@shared/sensitive';
import type { TypedSensitiveValue } from '@shared/sensitive/textAreas';
import type { NativeModule } from '../native';
import { localRect } from './area';

const TEXT_TIMEOUT_MS = 1000;
const PAGE_TEXT_TIMEOUT_MS = 1500;
/** Once nobody acts any more. */
const LATE_TEXT_TIMEOUT_MS = 12_000;
const TEXT_BLUR_PAD = 2;
/** A page full of addresses must not hold up the capture. */
const MAX_PAGE_VALUES = 60;

/** Typed during this capture; it only serves to find what to blur. */
export interface TypedValue extends TypedSensitiveValue {
  /** Where it was typed. */
  window?: number;
}

/** The screenshot to be blurred, and how the module finds the texts in it. */
export interface Shot {
  area: PhysicalRect;
  point: PhysicalPoint;
  /** The handle of the window acted on. */
  window?: number;
  /** The event whose picture it is, for texts that are gone from the screen by now. */
  eventId?: number;
}

/**
 * Blurs over sensitive text that stands in the window: what was typed there, `fresh` texts whatever their
 * window, and what can be read from it.
 */
export async function typedBlurs(
  native: NativeModule,
  shot: Shot,
  typed: readonly TypedValue[],
  fresh: readonly string[],
  redact: RedactPreferences,
): Promise<BlurMark[]> {
  if (!redact.enabled) return [];
  const kinds = enabledKinds(redact.kinds);
  const typedHere = typed.filter(
    ({ text, kind, window }) =>
      kinds.includes(kind) && (fresh.includes(text) || (window !== undefined && window === shot.window)),
  );
  const found = await Promise.all([
    typedValueBlurs(native, shot, typedHere).catch(() => []),
    pageBlurs(native, shot, kinds).catch(() => []),
  ]);
  return found.flat();
}

async function typedValueBlurs(
  native: NativeModule,
  { area, ...place }: Shot,
  values: readonly TypedValue[],
): Promise<BlurMark[]> {
  if (!native.findTextBounds || values.length === 0) return [];
  const texts = values.map(({ text }) => text);
  const found = await native.findTextBounds({ ...place, texts, timeoutMs: TEXT_TIMEOUT_MS });
  return blurRegions(area, values, found);
}

/** Lets a program that was too busy for the picture tell its texts after all, for the search at the end of the capture. */
export async function locateLate(native: NativeModule, shot: Shot, redact: RedactPreferences): Promise<void> {
  if (redact.enabled) await pageBlurs(native, shot, enabledKinds(redact.kinds), true).catch(() => []);
}

/** Finds what text recognition cannot read, or what nobody typed during this capture. */
async function pageBlurs(
  native: NativeModule,
  { area, point, window }: Shot,
  kinds: readonly SensitiveKind[],
  onlyLate = false,
): Promise<BlurMark[]> {
  if (!native.visibleText || !native.findTextBounds || window === undefined || kinds.length === 0) return [];
  const place = { window, point, timeoutMs: onlyLate ? LATE_TEXT_TIMEOUT_MS : PAGE_TEXT_TIMEOUT_MS };
  const values = distinctValues(await native.visibleText({ ...place, onlyLate }), kinds);
  if (values.length === 0) return [];
  const all = values.map(({ text }) => text);
  const [texts, others] = [all.slice(0, MAX_PAGE_VALUES), all.slice(MAX_PAGE_VALUES)];
  return blurRegions(
    area,
    values,
    await native.findTextBounds({ ...place, texts, others, allControls: true }),
  );
}

function distinctValues(texts: readonly string[], kinds: readonly SensitiveKind[]): TypedSensitiveValue[] {
  const found = new Map<string, SensitiveKind>();
  for (const { text, kind } of texts.flatMap((text) => detectSensitive(text, kinds))) {
    if (!found.has(text)) found.set(text, kind);
  }
  return Array.from(found, ([text, kind]) => ({ text, kind }));
}

function blurRegions(
  area: PhysicalRect,
  values: readonly TypedSensitiveValue[],
  found: readonly PhysicalRect[][],
): BlurMark[] {
  const image = { x: 0, y: 0, width: area.width, height: area.height };
  return values.flatMap(({ kind }, index) =>
    (found[index] ?? []).flatMap((rect): BlurMark[] => {
      const visible = intersect(growRect(localRect(rect, area), TEXT_BLUR_PAD), image);
      return visible ? [{ kind: 'blur', id: randomUUID(), ...visible, reason: kind }] : [];
    }),
  );
}

/** Adds the blurs that no other blur covers yet. */
export function withBlurs(annotations: readonly Annotation[], blurs: readonly BlurMark[]): Annotation[] {
  const all = [...annotations];
  for (const blur of blurs) {
    if (!all.some((mark) => isBlur(mark) && covers(mark, blur))) all.push(blur);
  }
  return all;
}
