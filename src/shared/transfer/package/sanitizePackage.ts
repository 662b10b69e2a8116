import { type Approval, noApproval, normalizeApproval } from '../../approval';
import { normalizeReview } from '../../approval/review';
import { normalizeSop } from '../../export/sop';
import { cutText, type JsonObject, objectOrNull, objectsIn, textsIn } from '../../json';
import type { GuideSettings } from '../../records';
import { fixStructure } from './fixStructure';
import type { GuidePackage, PackageGuide, PackageStep } from './guidePackage';
import { LIMITS } from './limits';
import { hiddenPicture, sanitizeStep } from './sanitizeStep';
import { timeOr } from './values';

const randomId = () => `g-${Math.random().toString(36).slice(2)}`;

/**
 * What comes into the library passes here first, whatever its source: the answer has the shape of a
 * package and a bounded size. What is wrong is repaired or left out; only a package without a guide or a
 * list of steps is refused.
 */
export function sanitizePackage(
  input: unknown,
  now = new Date().toISOString(),
  newId = randomId,
): GuidePackage {
  const { guide, steps, hidden, edited }: JsonObject = objectOrNull(input) ?? {};
  const given = objectOrNull(guide);
  if (!given || !Array.isArray(steps)) throw new Error('This guide file is damaged');
  return {
    guide: sanitizeGuide(given, now, newId),
    steps: sanitizeSteps(steps, now, newId),
    ...(Array.isArray(hidden) && { hidden: objectsIn(hidden.slice(0, LIMITS.hidden)).flatMap(hiddenOfStep) }),
    ...(Number.isSafeInteger(edited) && { edited: edited as number }),
  };
}

const hiddenOfStep = (given: JsonObject) =>
  hiddenPicture(given).map((on) => ({ ...on, stepId: cutText(given.stepId, LIMITS.id) }));

function sanitizeSteps(steps: unknown[], now: string, newId: () => string): PackageStep[] {
  const kept = steps.slice(0, LIMITS.steps).flatMap((entry, place) => {
    const step = objectOrNull(entry);
    return step ? [sanitizeStep(step, place, now)] : [];
  });
  const ids = new Set<string>(['']);
  for (const step of kept) {
    if (ids.has(step.id)) step.id = newId();
    ids.add(step.id);
  }
  fixStructure(kept);
  return kept;
}

function sanitizeGuide(guide: JsonObject, now: string, newId: () => string): PackageGuide {
  return {
    id: cutText(guide.id, LIMITS.id) || newId(),
    title: cutText(guide.title, LIMITS.title).trim() || 'Untitled',
    description: cutText(guide.description, LIMITS.text),
    isFavorite: guide.isFavorite === true,
    settings: guideSettings(objectOrNull(guide.settings) ?? {}),
    tags: cleanTexts(guide.tags, /\s+/g, ' ', 40).slice(0, LIMITS.tags),
    folderPath: cleanTexts(guide.folderPath, /[\0-\x1f]/g, '', 200).slice(0, LIMITS.folders),
    createdAt: timeOr(guide.createdAt, now),
    updatedAt: timeOr(guide.updatedAt, now),
  };
}

function cleanTexts(list: unknown, replaced: RegExp, by: string, length: number): string[] {
  return textsIn(list)
    .map((text) => cutText(text.replace(replaced, by).trim(), length))
    .filter((text) => text !== '');
}

/** No approval holds for what comes in. Its history tells what it wrote into the document information. */
function pastApproval(given: unknown): Approval {
  return { ...noApproval, history: normalizeApproval(given).history };
}

function guideSettings(given: JsonObject): GuideSettings {
  return {
    placeholders: objectsIn(given.placeholders)
      .flatMap(({ key, value }) =>
        typeof key === 'string' && /^[\w-]{1,60}$/.test(key) ? [{ key, value: cutText(value, 2_000) }] : [],
      )
      .slice(0, LIMITS.placeholders),
    focusedView: given.focusedView === true,
    keepOffSites: given.keepOffSites === true,
    templateId: typeof given.templateId === 'string' ? cutText(given.templateId, LIMITS.id) : null,
    sop: normalizeSop(given.sop),
    importedFrom: typeof given.importedFrom === 'string' ? cutText(given.importedFrom, 500) : null,
    // Both tell of what people did with the guide in the library that it came from.
    published: {},
    approval: pastApproval(given.approval),
    aiInstructions: cutText(given.aiInstructions, 4_000),
    review: normalizeReview(given.review),
    reusable: given.reusable === true,
  };
}
