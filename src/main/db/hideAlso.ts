import { type Annotation, type BlurMark, isBlur } from '@shared/annotations';
import { groupBy } from '@shared/groupBy';
import { listOrEmpty, parseJson } from '@shared/json';
import type { Step } from '@shared/records';
import { isAsStrong } from '@shared/sensitive/missingBlurs';
import type { StepCopies } from '@shared/stepLinks';
import type { GuidePackage } from '@shared/transfer/package/guidePackage';
import { following, noteUnsent } from '../sync/links';
import { type Db, transaction } from './database';
import {
  cameBack,
  forgetUncovered,
  type HiddenOn,
  hiddenIn,
  hiddenOn,
  isHiddenBy,
  isOrigin,
  isSameIn,
  isUnder,
  keepOn,
  onStep,
  type Uncovers,
  withFreeIds,
} from './hidden';
import { outdate, setStamps } from './setStamps';
import { StepTable } from './stepTable';

/** On one picture of a step. */
export type Hidden = Pick<HiddenOn, 'stepId' | 'picture' | 'blurs' | 'cropped'>;

const placeOf = ({ stepId, picture }: Pick<Hidden, 'stepId' | 'picture'>) => `${stepId} ${picture}`;

/** On all pictures that the steps of a package have shown. */
export function hiddenInPackage({ steps, hidden: gone = [] }: GuidePackage): Hidden[] {
  const live = steps.flatMap(({ id: stepId, imagePath, annotations, hidden = [] }) => [
    ...(imagePath ? [{ stepId, picture: imagePath, blurs: annotations.filter(isBlur) }] : []),
    ...hidden.map((on) => ({ ...on, stepId })),
  ]);
  return [...live, ...gone];
}

/** Knows the steps by the ids that they have there and here, as the same step may be deleted here. */
export const underBothIds = (hidden: readonly Hidden[], ids: StepCopies): Hidden[] =>
  hidden.flatMap((on) => {
    const stepId = ids.get(on.stepId) ?? on.stepId;
    return stepId === on.stepId ? on : [on, { ...on, stepId }];
  });

/**
 * Finds what another copy of the guide hides on a picture, and this one doesn't: on that of the same step, or else, when
 * the copy doesn't know it, on that of any step. What it hides by then keeps its effect there.
 */
export function missingFrom(elsewhere: readonly Hidden[]) {
  const byPicture = groupBy(elsewhere, ({ picture }) => picture);
  return ({ stepId, picture, blurs }: Hidden, uncovered: HiddenOn['uncovered'] = []) => {
    const all = byPicture.get(picture) ?? [];
    const same = all.filter((on) => on.stepId === stepId);
    const theirs = (same.length > 0 ? same : all).flatMap((on) => on.blurs);
    const bare = new Set(uncovered.map(({ id }) => id));
    // Somebody may have hidden a text again since. A scan does so with each run.
    const isBare = (blur: BlurMark) =>
      blur.reason === 'manual' && same.length > 0 ? bare.has(blur.id) : isUnder(blur, uncovered);
    const isDecided = (blur: BlurMark) => isBare(blur) || (same.length === 0 && isUnder(blur, blurs));
    const missing: Hidden['blurs'] = [];
    for (const blur of theirs.toSorted((a, b) => b.width * b.height - a.width * a.height)) {
      const here = [...blurs, ...missing];
      if (!isDecided(blur) && !isHiddenBy(blur, here)) missing.push(...withFreeIds([blur], here));
    }
    return missing;
  };
}

export const hidesMore = (here: readonly Hidden[], there: readonly Hidden[]): boolean => {
  const missing = missingFrom(here);
  return there.some((on) => missing(on).length > 0);
};

/** Whether the same blur hid all of this there. Since, it may have been moved, enlarged or made stronger. */
const wasHidden = (blur: BlurMark, before: readonly BlurMark[]) =>
  isHiddenBy(
    blur,
    before.filter(({ id }) => id === blur.id),
  );

/** The ids of what a guide hides now, and did not hide as well `before`. */
export function hiddenSince(before: readonly Hidden[], now: readonly Hidden[]): ReadonlySet<string> {
  const byStep = groupBy(before, ({ stepId }) => stepId);
  const added = now.flatMap(({ stepId, picture, blurs }) => {
    const all = byStep.get(stepId) ?? [];
    const same = all.filter((on) => on.picture === picture);
    const known = (same.length > 0 ? same : all).flatMap((on) => on.blurs);
    // On a turned or retaken picture it has another place.
    const isKnown = (blur: BlurMark) =>
      same.length > 0 ? wasHidden(blur, known) : known.some(({ id }) => id === blur.id);
    return blurs.filter((blur) => !isKnown(blur));
  });
  return new Set(added.map(({ id }) => id));
}

/** Tells of what is hidden here whether two guides that were made of the same one hid it `before`, and `now` that does not. */
export function uncoveredSince(before: readonly Hidden[], now: readonly Hidden[]) {
  const [past, present] = [before, now].map((all) => groupBy(all, placeOf));
  return (on: Pick<Hidden, 'stepId' | 'picture'>): Uncovers => {
    const [hid, hides] = [past, present].map((all) => all!.get(placeOf(on))?.flatMap(({ blurs }) => blurs));
    return (blur) => hides !== undefined && !isHiddenBy(blur, hides) && wasHidden(blur, hid ?? []);
  };
}

/**
 * Hides in a guide, and in the sets of its linked steps, what another copy of it hides, but for what was uncovered here. Of
 * the `outdated` marks the copy knew that too, and hides them again. Answers whether the guide shows less now.
 */
export function hideAlso(
  db: Db,
  guideId: string,
  elsewhere: readonly Hidden[],
  inSets = true,
  outdated?: ReadonlySet<string>,
): boolean {
  const steps = new StepTable(db);
  const missing = missingFrom(elsewhere);
  // A scan that somebody asked for gives what it hides again new ids.
  const hiddenAgain = elsewhere.map((on) => ({
    ...on,
    blurs: on.blurs.filter(({ id }) => outdated?.has(id)),
  }));
  const keptBack = new Set(elsewhere.filter((on) => isOrigin(on) && on.cropped).map(placeOf));
  return transaction(db, () => {
    const all = steps.listAll(guideId);
    const told = new Set(elsewhere.map(({ stepId }) => stepId));
    /** What was uncovered in a set was so in its copies, which do not keep that themselves. */
    const uncoveredInSet = ({ stepId, picture }: Hidden) =>
      onStep(db, stepId).flatMap(({ copyOf }) => (copyOf && hiddenOn(db, copyOf, picture)?.uncovered) || []);
    const earlier = all.flatMap(({ id: stepId, originalImagePath: picture }) =>
      picture === null ? [] : { stepId, guideId, picture, blurs: [], uncovered: [], turned: null },
    );
    for (const place of [...hiddenIn(db, guideId), ...earlier]) {
      const on: HiddenOn = hiddenOn(db, place.stepId, place.picture) ?? place;
      const again = hiddenAgain.filter(({ picture }) => picture === on.picture).flatMap(({ blurs }) => blurs);
      const uncovered = [...on.uncovered, ...(told.has(on.stepId) ? [] : uncoveredInSet(on))];
      const added = missing(
        on,
        uncovered.filter((bare) => !outdated?.has(bare.id) && !again.some((blur) => isUnder(blur, [bare]))),
      );
      const isKeptBack = !on.cropped && keptBack.has(placeOf(on));
      if (added.length > 0 || isKeptBack)
        keepOn(db, { ...on, blurs: [...on.blurs, ...added], cropped: on.cropped || isKeptBack });
    }
    const changed = all.filter(({ id }) => steps.showHidden(id));
    const showsLess = changed.some(({ deletedAt }) => deletedAt === null);
    // A set that only follows its copies has no new edition: they may show a later one, which another computer has.
    if (showsLess && (inSets || !setStamps(db).has(guideId))) steps.touchGuides([guideId]);
    if (inSets) {
      outdate(
        db,
        changed.map(({ id }) => id),
      );
      hideInSets(db, guideId, all, outdated);
    }
    return showsLess;
  });
}

/**
 * Steps that are gone hide what any other hides on the same pictures, as that may have taken their place: copies of reusable
 * steps do, and so do steps that come back in a file.
 */
export function hideInGoneSteps(db: Db, guideId: string): void {
  const live = new Set(new StepTable(db).treeItems(guideId).map(({ id }) => id));
  hideAlso(
    db,
    guideId,
    hiddenIn(db, guideId).map((on) => (live.has(on.stepId) ? on : { ...on, stepId: '' })),
  );
}

/**
 * Sets hide what their linked copies hide, and so do all other copies. Each may show an earlier picture again, or come back
 * after it was deleted. For `outdated` marks see `hideAlso`.
 */
export function hideInSets(
  db: Db,
  guideId: string,
  steps: readonly Pick<Step, 'id' | 'settings'>[],
  outdated?: ReadonlySet<string>,
): void {
  const gone = db.prepare(
    `SELECT step_id AS id, picture AS setId, copy_of AS original FROM hidden
     WHERE guide_id = ? AND copy_of <> '' AND NOT EXISTS (SELECT 1 FROM steps WHERE id = step_id)`,
  );
  const linked = steps.flatMap(({ id, settings: { sharedFrom: link } }) =>
    link ? { id, setId: link.guideId, original: link.original?.id ?? '' } : [],
  );
  const live = new Set(new StepTable(db).treeItems(guideId).map(({ id }) => id));
  const hidden = [...linked, ...(gone.all(guideId) as typeof linked)].flatMap(({ id, setId, original }) =>
    onStep(db, id).flatMap((on) =>
      isOrigin(on) ? [] : { ...on, stepId: original, setId, isLive: live.has(id) },
    ),
  );
  // A set has no linked steps itself, unless it comes from a damaged file.
  for (const [setId, inSet] of groupBy(hidden, ({ setId }) => setId)) {
    // Steps that are gone may still hide what the set has moved or uncovered since. Where both places of a blur met, the
    // earlier one came back as a blur of its own.
    const known = new Set(
      hiddenIn(db, setId).flatMap((on) => [...on.blurs, ...on.uncovered].map(({ id }) => id)),
    );
    const isNew = (blur: BlurMark) => !known.has(blur.id) && !cameBack(blur);
    const told = inSet.map((on) => (on.isLive ? on : { ...on, blurs: on.blurs.filter(isNew) }));
    hideInSet(db, setId, told, outdated);
  }
}

/** The same for some of what the copies of one set hide, told by its own steps and pictures. */
export function hideInSet(
  db: Db,
  setId: string,
  hidden: readonly Hidden[],
  outdated?: ReadonlySet<string>,
): void {
  for (const on of hidden) noteCovered(db, on);
  if (following(db, setId, () => hideAlso(db, setId, hidden, false, outdated))) hideInCopies(db, setId);
}

/** Two copies may hide the same with a blur each: whoever uncovers it in their set uncovers both. */
function noteCovered(db: Db, { stepId, picture, blurs }: Hidden): void {
  const inSet = hiddenOn(db, stepId, picture);
  if (!inSet) return;
  const known = new Set([...inSet.blurs, ...inSet.uncovered].map(({ id }) => id));
  const covered = blurs.filter((blur) => !known.has(blur.id) && isHiddenBy(blur, inSet.blurs));
  if (covered.length > 0) keepOn(db, { ...inSet, uncovered: [...inSet.uncovered, ...covered] });
}

/** Has the linked copies of these sets hide what they hide. */
export function hideInCopies(db: Db, ...setIds: string[]): void {
  const guides = db.prepare(
    "SELECT DISTINCT guide_id FROM hidden WHERE copy_of <> '' AND picture IN (SELECT value FROM json_each(?))",
  );
  for (const guideId of guides.pluck().all(JSON.stringify(setIds)) as string[]) hideAsInSets(db, guideId);
}

/** Steps that lost their link, or are gone, on pictures on which their set hides something else than when they last followed. */
const FORMER_COPIES = `
  FROM hidden AS origin
  JOIN hidden AS copy USING (step_id)
  JOIN hidden AS original ON original.guide_id = origin.picture AND original.picture = copy.picture
    AND (original.step_id = origin.copy_of OR NOT EXISTS (
      SELECT 1 FROM hidden WHERE step_id = origin.copy_of AND picture = copy.picture
    ))
  LEFT JOIN steps ON steps.id = origin.step_id
  WHERE origin.copy_of <> '' AND copy.in_set IS NOT original.blurs
    AND iif(json_valid(settings), settings ->> '$.sharedFrom.insertId', NULL) IS NULL`;

/** Has steps that lost their link to these sets hide what the sets do. Answers how many guides changed. */
export function followHidden(db: Db, setIds: readonly string[]): number {
  const guides = db.prepare(
    `SELECT DISTINCT copy.guide_id ${FORMER_COPIES} AND origin.picture IN (SELECT value FROM json_each(?))`,
  );
  const ids = guides.pluck().all(JSON.stringify(setIds)) as string[];
  return ids.filter((guideId) => hideAsInSets(db, guideId)).length;
}

/** Linked copies in a guide follow their sets some time later, which is too late for what these hide. */
export function hideAsInSets(db: Db, guideId: string): boolean {
  const steps = new StepTable(db);
  return transaction(db, () => {
    const before = hiddenIn(db, guideId);
    const copies = before.filter(({ copyOf }) => copyOf);
    const sets = new Map(copies.map(({ picture: setId }) => [setId, hiddenIn(db, setId)]));
    const hidden = copies.flatMap(({ stepId, picture: setId, copyOf }) => {
      const inSet = sets.get(setId)!;
      const known = new Set(inSet.flatMap((on) => (on.stepId === copyOf ? on.picture : [])));
      // Another step of the set may have taken over the id of the copy.
      return inSet
        .filter((on) => on.stepId === copyOf || !known.has(on.picture))
        .map((on) => ({ ...on, stepId }));
    });
    if (hidden.length === 0) return false;
    const isChanged = following(db, guideId, () => {
      const showsMore = uncoverAsInSets(steps, guideId);
      if (showsMore) steps.touchGuides([guideId]);
      // The guide's own steps may show the same pictures.
      return hideAlso(db, guideId, [...hidden, ...hiddenIn(db, guideId)], false) || showsMore;
    });
    // Another computer may bring back a step that is gone here.
    if (!isChanged && hidesMore(hiddenIn(db, guideId), before)) noteUnsent(db, guideId);
    return isChanged;
  });
}

/** Where their set is missing, copies in guides that are not synced learn from one that arrives what it hides. */
export function hideInOtherCopies(db: Db, guideId: string): void {
  const others = db.prepare(
    `SELECT DISTINCT other.guide_id FROM hidden AS copy JOIN hidden AS other USING (picture, copy_of)
     WHERE copy.guide_id = ? AND copy_of <> '' AND picture NOT IN (SELECT id FROM guides)
       AND other.guide_id NOT IN (SELECT guide_id FROM guide_sync WHERE guide_id IS NOT NULL)`,
  );
  const arrived = hiddenIn(db, guideId);
  for (const other of others.pluck().all(guideId) as string[]) {
    const here = hiddenIn(db, other);
    const hidden = here.flatMap(({ stepId, copyOf }) => {
      const same = new Set(arrived.flatMap((on) => (copyOf && on.copyOf === copyOf ? on.stepId : [])));
      return arrived.filter((on) => same.has(on.stepId)).map((on) => ({ ...on, stepId }));
    });
    hideAlso(db, other, [...hidden, ...here], false);
  }
}

/** Takes back what former copies hide only because their set did. Answers whether the guide shows more now. */
function uncoverAsInSets(steps: StepTable, guideId: string): boolean {
  const { db } = steps;
  const stale = db
    .prepare(
      `SELECT origin.step_id AS stepId, copy.picture, copy.in_set AS hid, original.blurs AS hides
       ${FORMER_COPIES} AND origin.guide_id = ?`,
    )
    .all(guideId) as (Record<'stepId' | 'picture' | 'hides', string> & { hid: string | null })[];
  const follow = db.prepare('UPDATE hidden SET in_set = ? WHERE step_id = ? AND picture = ?');
  let showsMore = false;
  for (const { stepId, picture, hid, hides } of stale) {
    const [before, now] = [hid, hides].map((text) => listOrEmpty(parseJson(text)).filter(isBlur)) as [
      BlurMark[],
      BlurMark[],
    ];
    // What the set no longer blurs it may hide by a crop or a shape, which these steps don't have.
    const isMoved = (mark: BlurMark) =>
      !isSameIn(now, mark) && now.some((other) => other.id === mark.id && isAsStrong(other, mark));
    const isKept = (mark: Annotation) => !isBlur(mark) || !isSameIn(before, mark) || !isMoved(mark);
    const on = hiddenOn(db, stepId, picture)!;
    const gone = new Set(on.blurs.flatMap((blur) => (isKept(blur) ? [] : blur.id)));
    if (gone.size > 0) {
      keepOn(db, { ...on, blurs: on.blurs.filter(isKept) });
      const step = steps.get(stepId);
      // It may show the picture turned.
      const { blurs = [] } = hiddenOn(db, stepId, step?.imagePath ?? '') ?? {};
      const isLeft = (mark: Annotation) => !gone.has(mark?.id) || blurs.some(({ id }) => id === mark.id);
      if (step && !step.annotations.every(isLeft)) {
        steps.write(stepId, { annotations: step.annotations.filter(isLeft) });
        showsMore ||= step.deletedAt === null;
      }
    }
    // Whoever uncovered a blur in the step has not decided about what the set made of it since.
    const changed = new Set(before.flatMap((blur) => (isSameIn(now, blur) ? [] : blur.id)));
    forgetUncovered(db, [stepId], (blur) => !changed.has(blur.id) || isSameIn(now, blur));
    follow.run(hides, stepId, picture);
  }
  return showsMore;
}
