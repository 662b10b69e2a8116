import { relinkStep } from '@shared/stepLinks';
import type { PackageStep } from '@shared/transfer/package/guidePackage';
import { sanitizePackage } from '@shared/transfer/package/sanitizePackage';

/** Steps that are here, by the ids that they have in a package. */
export type StepPairs = ReadonlyMap<string, PackageStep>;

/**
 * The steps that a package brings again as they are here. Every computer has ids of its own, so that a step is
 * known by what it shows.
 */
export function unchangedSteps(steps: readonly PackageStep[], here: readonly PackageStep[]): StepPairs {
  const stored = new Map(here.map((step) => [step.id, step]));
  const candidates = new Map<string, PackageStep[]>();
  // The package was sanitised too, which orders members and fills in missing ones.
  for (const step of sanitizePackage({ guide: {}, steps: here }).steps) {
    const shown = contentOf(step);
    candidates.set(shown, [...(candidates.get(shown) ?? []), step]);
  }
  const pairs = new Map<string, PackageStep>();
  for (const step of steps) {
    const equal = step.deletedAt ? [] : (candidates.get(contentOf(step)) ?? []);
    const ofSameCopy = equal.findIndex((other) => insertionOf(other) === insertionOf(step));
    const [found] = equal.splice(Math.max(0, ofSameCopy), 1);
    if (found) pairs.set(step.id, stored.get(found.id)!);
  }
  return pairs;
}

const insertionOf = ({ settings }: PackageStep) => settings.sharedFrom?.insertId;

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
