import { isBlur } from '@shared/annotations';
import { groupBy } from '@shared/groupBy';
import { relinkStep } from '@shared/stepLinks';
import type { PackageStep } from '@shared/transfer/package/guidePackage';
import { sanitizePackage } from '@shared/transfer/package/sanitizePackage';
import { type KeyOf, sameSteps } from '../library/sameSteps';

/** A step of a package and the same one here. */
export interface KnownStep {
  here: PackageStep;
  /** As it would be in a package. */
  packed: PackageStep;
  /** What differs. Steps that were unlinked from reusable ones count as made anew, which is a difference too. */
  change: 'none' | 'blurs' | 'other';
}

/** By ids in the package. */
export type KnownSteps = ReadonlyMap<string, KnownStep>;

/** Finds the steps of a package that are here already. */
export function pairSteps(steps: readonly PackageStep[], here: readonly PackageStep[]): KnownSteps {
  const stored = new Map(here.map((step) => [step.id, step]));
  // The package was sanitised too, which orders members and fills in missing ones.
  const packed = sanitizePackage({ guide: {}, steps: here }).steps;
  const live = steps.filter((step) => !step.deletedAt);
  const sent = new Set(live.map(({ id }) => id));
  // What leads to a deleted step must not lead to another one that takes over its id.
  for (const step of live) relinkStep(step, { get: (id) => void sent.add(id) });
  const isHere = ({ id }: PackageStep) => stored.get(id)?.deletedAt === null && sent.has(id);
  const keys: KeyOf<PackageStep>[] = [
    (step) => (isHere(step) ? step.id : '') + untouched(step),
    ({ id }) => id,
    ...likeness(steps, here).map((keyOf) => (step: PackageStep) => (isHere(step) ? undefined : keyOf(step))),
  ];
  return new Map(
    [...sameSteps(live, packed, keys)].map(([step, same]) => [
      step.id,
      { here: stored.get(same.id)!, packed: same, change: changeOf(step, same) },
    ]),
  );
}

/** Steps that were copied together were made at the same time. */
const untouched = (step: PackageStep) => step.createdAt + contentOf(step);

function changeOf(step: PackageStep, before: PackageStep): KnownStep['change'] {
  if (untouched(step) === untouched(before)) return 'none';
  return untouched(withoutBlurs(step)) === untouched(withoutBlurs(before)) ? 'blurs' : 'other';
}

export const withoutBlurs = (step: PackageStep): PackageStep => ({
  ...step,
  annotations: step.annotations.filter((mark) => !isBlur(mark)),
});

/** Tells the steps that came here from a file or with an earlier version, and so have other ids. */
export function likeness(
  ...lists: (readonly PackageStep[])[]
): ((step: PackageStep) => string | undefined)[] {
  const times = lists.map((steps) => groupBy(steps, ({ createdAt }) => createdAt));
  const isAlone = (time: string) => times.every((byTime) => (byTime.get(time)?.length ?? 0) < 2);
  return [
    contentOf,
    ({ createdAt, title }) => createdAt + title,
    ({ createdAt }) => (isAlone(createdAt) ? createdAt : undefined),
  ];
}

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
