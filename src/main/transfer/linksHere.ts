import type { SharedStepLink } from '@shared/records';
import type { PackageStep } from '@shared/transfer/package/guidePackage';
import type { Db } from '../db/database';
import type { KnownSteps } from './pairSteps';

/**
 * Finds the link to reusable steps that a step of a package has here. Another computer may know the set by
 * another id, or lack it and send its copy as ordinary steps.
 */
export function linksHere(db: Db, replaced: readonly PackageStep[], known: KnownSteps) {
  const sets = reusableSets(db);
  const setOfCopy = new Map<string, string>();
  const untouched = new Set(
    [...known.values()].flatMap((step) => (step.isUnchanged && step.isSameAge ? step.here.id : [])),
  );
  const touchedCopies = new Set<string>();
  for (const { id, settings } of replaced) {
    if (!settings.sharedFrom) continue;
    const { insertId, guideId } = settings.sharedFrom;
    setOfCopy.set(insertId, guideId);
    if (!untouched.has(id)) touchedCopies.add(insertId);
  }
  return ({ id, settings }: PackageStep): SharedStepLink | null => {
    const link = settings.sharedFrom;
    const own = known.get(id)?.here.settings.sharedFrom;
    if (!link) return own && !touchedCopies.has(own.insertId) ? own : null;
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
