import { textOr } from '@shared/json';
import type { SharedStepLink } from '@shared/records';
import type { PackageStep } from '@shared/transfer/package/guidePackage';
import type { Db } from '../db/database';
import { edition, setStamps } from '../db/setStamps';

/**
 * Returns what gives a link to reusable steps its meaning here: another computer may know the set by another id. A person's
 * own guides keep a link whose set is missing, as that may arrive later. In other people's guides it leads nowhere.
 */
export function linksHere(db: Db, replaced: readonly PackageStep[], isOwn: boolean) {
  const sets = reusableSets(db);
  const links = replaced.flatMap(({ settings: { sharedFrom } }) => sharedFrom ?? []);
  const setOfCopy = new Map(links.map(({ insertId, guideId }) => [insertId, guideId]));
  return (link: SharedStepLink | null): SharedStepLink | null => {
    if (!link) return null;
    const guideId = sets.get(setOfCopy.get(link.insertId) ?? link.guideId) ?? sets.get(edition(link.stamp));
    if (guideId) return { ...link, guideId };
    return isOwn ? link : null;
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
