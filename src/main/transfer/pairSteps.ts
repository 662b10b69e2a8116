import { relinkStep } from '@shared/stepLinks';
import type { PackageStep } from '@shared/transfer/package/guidePackage';
import { sanitizePackage } from '@shared/transfer/package/sanitizePackage';

/** A step of a package and the same one here. */
export interface KnownStep {
  here: PackageStep;
  /** As it would be in a package. */
  packed: PackageStep;
  /** Shows the same and was made at the same time. Steps that were unlinked from reusable ones count as made anew. */
  isUntouched: boolean;
}

/** By ids in the package. */
export type KnownSteps = ReadonlyMap<string, KnownStep>;

/**
 * Finds the steps of a package that are here already. Another computer may have other ids for them, so that a step is
 * also known by what it shows, and a changed one by the time when it was made.
 */
export function pairSteps(steps: readonly PackageStep[], here: readonly PackageStep[]): KnownSteps {
  const stored = new Map(here.map((step) => [step.id, step]));
  // The package was sanitised too, which orders members and fills in missing ones.
  const free = new Map(sanitizePackage({ guide: {}, steps: here }).steps.map((step) => [step.id, step]));
  const known = new Map<string, KnownStep>();
  for (const [place, keyOf] of KEYS.entries()) {
    const candidates = new Map<string, string[]>();
    for (const [id, step] of free) {
      // What was deleted and is brought back as it was leaves the trash; any other version stays there.
      if (place > 0 && step.deletedAt && !isWaiting(stored.get(id)!)) continue;
      const key = keyOf(step);
      candidates.set(key, [...(candidates.get(key) ?? []), id]);
    }
    for (const step of steps) {
      if (step.deletedAt || known.has(step.id)) continue;
      const id = candidates.get(keyOf(step))?.shift();
      if (id === undefined) continue;
      known.set(step.id, { here: stored.get(id)!, packed: free.get(id)!, isUntouched: place === 0 });
      free.delete(id);
    }
  }
  return known;
}

/** Of a linked copy that only went because its set had no steps. */
const isWaiting = ({ settings }: PackageStep) => settings.sharedFrom?.behind !== undefined;

/** The surest first. Steps that were copied together were made at the same time. */
const KEYS: ((step: PackageStep) => string)[] = [
  (step) => step.createdAt + contentOf(step),
  contentOf,
  ({ id }) => id,
  ({ createdAt, title }) => createdAt + title,
  ({ createdAt }) => createdAt,
];

/** Makes no difference between the steps that links and choices lead to. */
const ANY_STEP = { get: () => 'step' };

function contentOf(step: PackageStep): string {
  const { title, description, status, skipped, crop, click, annotations, settings, ...pictures } = relinkStep(
    step,
    ANY_STEP,
  );
  const { imagePath, originalImagePath } = pictures;
  const shown = { crop, click, annotations, imagePath, originalImagePath };
  return JSON.stringify([title, description, status, skipped, shown, { ...settings, sharedFrom: null }]);
}
