import { textOr } from '@shared/json';
import type { SharedStepLink } from '@shared/records';
import type { PackageStep } from '@shared/transfer/package/guidePackage';
import type { Db } from '../db/database';
import { edition, setStamps } from '../db/setStamps';
import type { KnownSteps } from './pairSteps';

/**
 * Finds the link to reusable steps that a step of a package has here. Another computer may know the set by
 * another id, or lack it and send its copy as ordinary steps.
 */
export function linksHere(db: Db, replaced: readonly PackageStep[], known: KnownSteps) {
  const sets = reusableSets(db);
  const setOfCopy = new Map<string, string>();
  const untouched = new Set([...known.values()].flatMap((step) => (step.isUntouched ? step.here.id : [])));
  const touchedCopies = new Set<string>();
  for (const { id, settings, deletedAt } of replaced) {
    if (!settings.sharedFrom) continue;
    const { insertId, guideId } = settings.sharedFrom;
    setOfCopy.set(insertId, guideId);
    if (!deletedAt && !untouched.has(id)) touchedCopies.add(insertId);
  }
  return ({ id, settings }: PackageStep): SharedStepLink | null => {
    const link = settings.sharedFrom;
    const own = known.get(id)?.here.settings.sharedFrom;
    if (!link) return own && !touchedCopies.has(own.insertId) ? own : null;
    const guideId = sets.get(setOfCopy.get(link.insertId) ?? link.guideId) ?? sets.get(edition(link.stamp));
    return guideId ? { ...link, guideId } : null;
  };
}

/** The ids of the reusable sets here, by what another computer may know them by. */
function reusableSets(db: Db): Map<string, string> {
  const originOf = db.prepare("SELECT settings ->> '$.importedFrom' FROM guides WHERE id = ?").pluck();
  const stamps = [...setStamps(db)];
  return new Map([
    ...stamps.map(([id, stamp]) => [edition(stamp), id] as const),
    ...stamps.map(([id]) => [textOr(originOf.get(id), '').replace(/^dovra:/, ''), id] as const),
    ...stamps.map(([id]) => [id, id] as const),
  ]);
}
