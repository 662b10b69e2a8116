import type { SharedStepLink } from '@shared/records';
import type { PackageStep } from '@shared/transfer/package/guidePackage';
import type { Db } from '../db/database';
import type { StepPairs } from './unchangedSteps';

/**
 * Finds the link to reusable steps that a step of a package has here. Another computer may know the set by
 * another id, or lack it and send the copy as ordinary steps.
 */
export function linksHere(db: Db, replaced: readonly PackageStep[], unchanged: StepPairs) {
  const sets = reusableSets(db);
  const setOfCopy = new Map<string, string>();
  /** Copies with steps that were changed or removed elsewhere. */
  const touched = new Set<string>();
  const staying = new Set([...unchanged.values()].map(({ id }) => id));
  for (const { id, settings } of replaced) {
    const { insertId, guideId } = settings.sharedFrom ?? {};
    if (!insertId || !guideId) continue;
    setOfCopy.set(insertId, guideId);
    if (!staying.has(id)) touched.add(insertId);
  }
  return ({ id, settings }: PackageStep): SharedStepLink | null => {
    const link = settings.sharedFrom;
    const here = unchanged.get(id);
    const own = here?.settings.sharedFrom ?? null;
    // Steps that were unlinked here stay so.
    if (here && !own) return null;
    if (!link) return own && !touched.has(own.insertId) ? own : null;
    const guideId = sets.get(setOfCopy.get(link.insertId) ?? link.guideId);
    return guideId ? { ...link, guideId } : null;
  };
}

/** The ids of the reusable sets here, by these and by those that they had where they were imported from. */
function reusableSets(db: Db): Map<string, string> {
  const sets = db
    .prepare(
      `SELECT id, settings ->> '$.importedFrom' AS origin FROM guides
       WHERE iif(json_valid(settings), settings ->> '$.reusable', 0) = 1`,
    )
    .all() as { id: string; origin: string | null }[];
  const origins = sets.map(({ id, origin }) => [origin?.replace(/^dovra:/, ''), id] as const);
  return new Map([...origins, ...sets.map(({ id }) => [id, id] as const)] as [string, string][]);
}
