import { isDeepStrictEqual } from 'node:util';
import { isBlur } from '@shared/annotations';
import { textOr } from '@shared/json';
import type { SharedStepLink } from '@shared/records';
import { relinkStep } from '@shared/stepLinks';
import type { PackageStep } from '@shared/transfer/package/guidePackage';
import type { Db } from '../db/database';
import { edition, setStamps } from '../db/setStamps';
import { isOf } from '../library/compareCopy';
import type { Arrival } from './insertSteps';
import { originOfPicture } from './pictureOrigin';

/**
 * Returns what gives a link to reusable steps its meaning here: another computer may know the set by another id. A person's
 * own guides keep a link whose set is missing, as that may arrive later. In other people's guides it leads nowhere.
 */
export function linksHere(db: Db, replaced: readonly PackageStep[], allLinks: boolean) {
  const sets = reusableSets(db);
  const links = replaced.flatMap(({ settings: { sharedFrom } }) => sharedFrom ?? []);
  const setOfCopy = new Map(links.map(({ insertId, guideId }) => [insertId, guideId]));
  return (link: SharedStepLink | null): SharedStepLink | null => {
    if (!link) return null;
    const guideId = sets.get(setOfCopy.get(link.insertId) ?? link.guideId) ?? sets.get(edition(link.stamp));
    if (guideId) return { ...link, guideId };
    return allLinks ? link : null;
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

/** Without the blurs: those that come with a file stay in linked steps too. */
const shownBy = ({ title, description, settings, imagePath, annotations, crop }: PackageStep) => [
  ...[title, description, settings.textBlocks, crop, originOfPicture(imagePath ?? '')],
  annotations.filter((mark) => !isBlur(mark)),
];

/**
 * A copy of reusable steps keeps its links if all of its steps came back as they are here. Otherwise all of them become
 * ordinary ones: one that is linked in part would get its missing steps a second time.
 */
export function withLinks(
  steps: readonly PackageStep[],
  here: readonly PackageStep[],
  { ids, known }: Arrival,
): PackageStep[] {
  const unchanged = steps.flatMap((step) => {
    const own = known.get(step.id);
    return own && isDeepStrictEqual(shownBy(relinkStep(step, ids)), shownBy(own.packed)) ? own.here : [];
  });
  const others = here.filter((step) => !step.deletedAt && !unchanged.includes(step));
  return steps.map((step) => {
    const sharedFrom = known.get(step.id)?.here.settings.sharedFrom;
    if (!sharedFrom || others.some(isOf(sharedFrom.insertId))) return step;
    return { ...step, settings: { ...step.settings, sharedFrom } };
  });
}
