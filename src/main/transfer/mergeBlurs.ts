import type { StepCopies } from '@shared/stepLinks';
import type { GuidePackage, HiddenBlurs } from '@shared/transfer/package/guidePackage';
import { afterWriting, decidesNothing, knowsMore, merged } from '../db/blurCounts';
import type { Db } from '../db/database';
import { type HiddenOn, hiddenIn, hiddenOn, keepOn, mergeHidden, onStep } from '../db/hidden';
import { StepTable } from '../db/stepTable';
import { hiddenInPackage } from './guidePackage';
import { originOfPicture } from './pictureOrigin';

const NOTHING = { blurs: [], uncovered: [] };

/** Has a guide know of its blurs what another copy of it does, whose steps have these ids here. */
export function mergeBlurs(db: Db, guideId: string, pkg: GuidePackage, ids: StepCopies): void {
  for (const on of hiddenHere(db, guideId, pkg, ids))
    for (const same of withOrigins(db, on)) mergeHidden(db, same);
}

/** Hides again what was hidden in an earlier state of the guide, and uncovers nothing. */
export function hideAgain(db: Db, guideId: string, pkg: GuidePackage, ids: StepCopies): void {
  for (const on of hiddenHere(db, guideId, pkg, ids)) {
    const known = hiddenOn(db, on.stepId, on.picture);
    keepOn(db, known ? { ...known, ...afterWriting(known, on.blurs, decidesNothing) } : on);
  }
}

/** Has every step of the guide show all blurs that its picture has by now, also in the trash. */
export function showBlursIn(db: Db, guideId: string): void {
  const steps = new StepTable(db);
  for (const { id } of steps.listAll(guideId)) steps.showBlurs(id);
}

/** Whether the other copy would learn something of the blurs from the guide here. */
export function knowsMoreBlurs(db: Db, guideId: string, pkg: GuidePackage, ids: StepCopies): boolean {
  const there = new Map<string, HiddenBlurs>();
  // Steps that were known by another id before may have left that here or there.
  for (const on of hiddenInPackage(pkg))
    for (const stepId of new Set([on.stepId, ids.get(on.stepId) ?? on.stepId])) {
      const place = placeOf({ ...on, stepId });
      there.set(place, merged(there.get(place) ?? NOTHING, on));
    }
  return hiddenIn(db, guideId).some((on) => {
    const known = there.get(placeOf(on)) ?? NOTHING;
    // That a blur was removed is news only where it still hides something.
    const uncovered = on.uncovered.filter(({ id }) => known.blurs.some((blur) => blur.id === id));
    return knowsMore({ ...on, uncovered }, known);
  });
}

const placeOf = ({ stepId, picture }: { stepId: string; picture: string }) => `${stepId} ${picture}`;

/** Steps that are gone may have left their ids to another guide. */
function hiddenHere(db: Db, guideId: string, pkg: GuidePackage, ids: StepCopies): HiddenOn[] {
  const elsewhere = db.prepare('SELECT 1 FROM hidden WHERE step_id = ? AND guide_id <> ?');
  return hiddenInPackage(pkg)
    .map((on) => ({ ...on, guideId, stepId: ids.get(on.stepId) ?? on.stepId }))
    .filter(({ stepId }) => !elsewhere.get(stepId, guideId));
}

/** A picture from a shared file has the same places as the one that it was made of. */
const withOrigins = (db: Db, on: HiddenOn): HiddenOn[] => [
  on,
  ...onStep(db, on.stepId)
    .filter(
      ({ picture }) => picture !== on.picture && originOfPicture(picture) === originOfPicture(on.picture),
    )
    .map((other) => ({ ...other, blurs: on.blurs, uncovered: [] })),
];
