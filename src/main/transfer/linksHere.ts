import { textOr } from '@shared/json';
import type { SharedStepLink } from '@shared/records';
import type { GuidePackage, PackageStep } from '@shared/transfer/package/guidePackage';
import { idInCopy } from '../db/copyStepRows';
import type { Db } from '../db/database';
import { edition, setStamps } from '../db/setStamps';
import { isWaiting } from '../library/sameSteps';
import { wasLinked } from './guidePackage';
import { type KnownStep, type KnownSteps, pairSteps } from './pairSteps';

/**
 * Finds the link to reusable steps that a step of a package has here. Another computer may know the set by
 * another id, or lack it and send its copy as ordinary steps.
 */
export function linksHere(db: Db, replaced: readonly PackageStep[], known: KnownSteps) {
  const sets = reusableSets(db);
  const links = replaced.flatMap(({ settings: { sharedFrom } }) => sharedFrom ?? []);
  const setOfCopy = new Map(links.map(({ insertId, guideId }) => [insertId, guideId]));
  const former = formerLinks(db, replaced, known);
  return (step: PackageStep): SharedStepLink | null => {
    const link = step.settings.sharedFrom;
    if (!link) return former(step);
    const guideId = sets.get(setOfCopy.get(link.insertId) ?? link.guideId) ?? sets.get(edition(link.stamp));
    return guideId ? { ...link, guideId } : null;
  };
}

/**
 * Finds the link that a step had `before`, unless its copy was edited since: the set would take that back. An edit of a
 * step that is gone from the set only keeps that step.
 */
function formerLinks(
  db: Db,
  before: readonly PackageStep[],
  known: KnownSteps,
  gone: ReadonlyMap<string, SharedStepLink> = new Map(),
) {
  const inSet = db.prepare('SELECT 1 FROM hidden WHERE guide_id = ? AND picture = ?');
  // Sets hide what their copies hide, and leave bare what these uncover, but only on pictures of the same name.
  const isUntouched = ({ change, here }: KnownStep) =>
    change === 'none' ||
    (change === 'blurs' && !!inSet.get(here.settings.sharedFrom?.guideId ?? null, here.imagePath));
  const untouched = new Map([...known.values()].map((same) => [same.here.id, isUntouched(same)]));
  const edited = new Set(
    before
      .filter(({ id, deletedAt }) => !(untouched.get(id) ?? deletedAt))
      .map(({ id, settings }) => (gone.has(id) ? id : settings.sharedFrom?.insertId)),
  );
  return ({ id }: PackageStep): SharedStepLink | null => {
    const former = known.get(id)?.here;
    const link = former?.settings.sharedFrom;
    return link && !edited.has(link.insertId) && !edited.has(former.id) ? link : null;
  };
}

/**
 * Links the steps of a newer revision like those of an earlier one, which was in step with what is `here`. The guide may
 * have followed its sets since, so that what is here does not tell whether another computer edited them.
 */
export function linkedLike(
  db: Db,
  earlier: readonly PackageStep[],
  here: readonly PackageStep[],
  { steps, linked = [] }: GuidePackage,
): PackageStep[] {
  const known = pairSteps(earlier, here);
  const gone = goneWithSets(db, here);
  const before = withLinks(earlier, ({ id, orderIndex }) => {
    const same = known.get(id);
    const link = same ? same.here.settings.sharedFrom : gone.get(id);
    if (!link) return null;
    const { guideId, insertId, original } = link;
    return { guideId, insertId, stamp: 'outdated', original: original && { ...original, orderIndex } };
  });
  const linkOf = formerLinks(db, before, pairSteps(steps, before), gone);
  const sent = new Map(linked.map(({ id, settings }) => [id, settings.sharedFrom]));
  return withLinks(steps, (step) => {
    // The others never were copies there, or were unlinked on purpose.
    const link = wasLinked(step) || sent.has(step.id) ? linkOf(step) : null;
    // Whether somebody took it out of the trash there.
    const { behind, leftAt } = sent.get(step.id) ?? {};
    return link && { ...link, behind, leftAt };
  });
}

/**
 * The linked copies of an earlier revision that these steps lack, unless they were edited or unlinked since. What was deleted
 * may be restored on a computer that does not know of the links.
 */
export function linkedBefore({ steps: earlier, linked = [] }: GuidePackage, steps: readonly PackageStep[]) {
  const latest = new Set(earlier.map(insertIdOf));
  const here = new Set([undefined, ...steps.map(insertIdOf)]);
  const before = [...linked.filter((step) => !latest.has(insertIdOf(step))), ...earlier].filter(
    (step) => !here.has(insertIdOf(step)),
  );
  if (before.length === 0) return before;
  // Another copy of the set may show the same as a step that was deleted.
  const edited = [...pairSteps(steps, before)].flatMap(([id, { here: step, change }]) =>
    change === 'other' && step.id === id ? insertIdOf(step) : [],
  );
  const left = new Set(steps.map(({ id }) => id));
  return before
    .filter((step) => !edited.includes(insertIdOf(step)))
    .map((step) => (left.has(step.id) ? step : asDeleted(step)));
}

/** Whoever restores it keeps it, though its set may lack it by then. */
function asDeleted(step: PackageStep): PackageStep {
  const link = { behind: [], leftAt: step.createdAt, ...step.settings.sharedFrom! };
  return { ...step, settings: { ...step.settings, sharedFrom: link } };
}

/** The links that ordinary steps get back because the sets of these linked copies are here by now. */
export function linksAgain(
  db: Db,
  before: readonly PackageStep[],
  steps: readonly PackageStep[],
): Map<string, SharedStepLink> {
  const sets = reusableSets(db);
  const linked = before.flatMap((step) => {
    const link = step.settings.sharedFrom!;
    const guideId = sets.get(link.guideId) ?? sets.get(edition(link.stamp));
    if (!guideId) return [];
    return { ...step, settings: { ...step.settings, sharedFrom: { ...link, guideId, stamp: 'outdated' } } };
  });
  const ordinary = steps.filter(({ settings }) => !settings.sharedFrom);
  const linkOf = formerLinks(db, linked, pairSteps(ordinary, linked));
  return new Map(
    ordinary.flatMap((step) => {
      const link = linkOf(step);
      return link ? [[step.id, link] as const] : [];
    }),
  );
}

export const insertIdOf = ({ settings }: PackageStep) => settings.sharedFrom?.insertId;

/** The links of steps that left their linked copies `here` because their sets deleted them, by the ids that they had. */
export function goneWithSets(db: Db, here: readonly PackageStep[]): Map<string, SharedStepLink> {
  // What was deleted there is still in its trash.
  const inSet = db.prepare('SELECT id FROM steps WHERE guide_id = ?').pluck();
  const links = here.flatMap(({ deletedAt, settings }) => (!deletedAt && settings.sharedFrom) || []);
  const copies = new Map(links.map((link) => [link.insertId, link]));
  const gone = new Map<string, SharedStepLink>();
  for (const link of copies.values()) {
    for (const id of inSet.all(link.guideId) as string[])
      gone.set(idInCopy(link, id), { ...link, original: { id, parentId: null, orderIndex: 0 } });
  }
  for (const step of here) {
    if (isWaiting(step)) gone.set(step.id, step.settings.sharedFrom!);
    else gone.delete(step.id);
  }
  return gone;
}

const withLinks = (steps: readonly PackageStep[], linkOf: (step: PackageStep) => SharedStepLink | null) =>
  steps.map((step) => {
    const sharedFrom = step.settings.sharedFrom ?? linkOf(step);
    return { ...step, settings: { ...step.settings, sharedFrom } };
  });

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
