import { isDeepStrictEqual } from 'node:util';
import { type BlurMark, isBlur } from '@shared/annotations';
import { isAsStrong } from '@shared/sensitive/missingBlurs';
import { relinkStep, type StepCopies } from '@shared/stepLinks';
import type { PackageStep } from '@shared/transfer/package/guidePackage';
import type { Db } from '../db/database';
import {
  forgetUncovered,
  hiddenIn,
  isSameIn,
  isUnder,
  noteCopyOf,
  onStep,
  type Place,
  takeHidden,
  type Uncovers,
  withHidden,
} from '../db/hidden';
import { insertRow } from '../db/insertRow';
import { outdate } from '../db/setStamps';
import { toColumns } from '../db/stepColumns';
import { sameSteps } from '../library/sameSteps';
import { linksHere } from './linksHere';
import { type KnownSteps, likeness, pairSteps } from './pairSteps';

export interface Arrival {
  /** The ids here by those of the package. */
  ids: StepCopies;
  /** The steps of the guide that is replaced, the deleted ones too. */
  replaced: readonly PackageStep[];
  known: KnownSteps;
  /** Those deleted here whose ids the package brings back to the guide with other content. */
  revived: string[];
}

/**
 * A step that is here already keeps its id, also when it was deleted here or there: approvals, versions and what is
 * hidden go by the ids.
 */
export function arrivalOf(
  steps: readonly PackageStep[],
  replaced: readonly PackageStep[],
  newId: (id: string) => string,
): Arrival {
  const known = pairSteps(steps, replaced);
  const ids = new Map(steps.map(({ id }) => [id, known.get(id)?.here.id ?? newId(id)]));
  const taken = new Set(ids.values());
  const others = sameSteps(
    steps.filter(({ id }) => !known.has(id) && ids.get(id) !== id),
    replaced.filter(({ id }) => !taken.has(id)).map((step) => ({ ...step, deletedAt: null })),
    [({ id }) => id, ...likeness(steps, replaced)],
  );
  for (const [{ id }, here] of others) ids.set(id, here.id);
  const deleted = new Set(replaced.filter((step) => step.deletedAt).map(({ id }) => id));
  const revived = [...others].flatMap(([step, { id }]) => (!step.deletedAt && deleted.has(id) ? id : []));
  return { ids, replaced, known, revived };
}

/** Whether a blur that is here on the picture of a step, and not in the package, was removed where that was made. */
export type UncoversOn = (on: Pick<Place, 'stepId' | 'picture'>) => Uncovers;

interface StepContext extends Arrival {
  guideId: string;
  time: string;
  uncovers: UncoversOn;
}

/**
 * Adds the steps of a package to a guide without live ones. Answers whether they keep blurs that the package lacks.
 * Needs a transaction.
 */
export function insertSteps(db: Db, steps: readonly PackageStep[], context: StepContext): boolean {
  // A step may come before its parent.
  db.pragma('defer_foreign_keys = ON');
  const { guideId, ids, replaced, known, time, uncovers } = context;
  const linkOf = linksHere(db, replaced, known);
  const hidingMore: string[] = [];
  let keepsMore = false;
  for (const [place, step] of steps.toSorted((a, b) => a.orderIndex - b.orderIndex).entries()) {
    const sent = relinkStep(step, ids);
    const { settings, ...content } = asStored(sent, known.get(step.id));
    const sharedFrom = linkOf(sent);
    const fields = {
      ...content,
      parentId: ids.get(step.parentId ?? '') ?? null,
      orderIndex: place,
      settings: { ...settings, sharedFrom },
    };
    const id = ids.get(step.id)!;
    for (const on of step.hidden ?? [])
      takeHidden(db, { ...on, stepId: id, guideId }, uncovers({ ...on, stepId: id }));
    if (sharedFrom) noteCopyOf(db, { id, guideId }, sharedFrom);
    const inSet = hiddenInSet(db, { id, imagePath: step.imagePath });
    const bare = step.hidden?.flatMap((on) => on.uncovered) ?? [];
    // What the set hides and this lacks had not followed the set yet, unless somebody uncovered it in the copy itself.
    const isRemoved = uncovers({ stepId: id, picture: step.imagePath ?? '' });
    const isBare = (blur: BlurMark) => isRemoved(blur) && (isSameIn(bare, blur) || !inSet(blur));
    const stored = withHidden(db, { id, guideId }, fields, isBare);
    // What the set had uncovered was not uncovered in the copy itself, which the package tells.
    const isElsewhere =
      !sharedFrom &&
      onStep(db, id).some(({ copyOf, picture: setId }) => copyOf && hiddenIn(db, setId).length === 0);
    if (sharedFrom || isElsewhere)
      forgetUncovered(db, [id], (blur, on) => isSameIn(bare, blur) && (isElsewhere || inSet(blur, on)));
    const kept = stored.annotations!.slice(step.annotations.length);
    if (kept.length > 0) keepsMore = true;
    // What their set hides too is no reason to go back to it: another computer may have a later edition.
    if (kept.some((mark) => isBlur(mark) && !inSet(mark))) hidingMore.push(id);
    insertRow(db, 'steps', {
      ...toColumns(stored),
      id,
      guide_id: guideId,
      created_at: step.createdAt,
      updated_at: time,
    });
  }
  outdate(db, hidingMore);
  return keepsMore;
}

/**
 * What a reusable set hides in this step, which is or was a linked copy of it, on the shown picture or another one. The set
 * may know the picture only as it was before it was turned.
 */
export function hiddenInSet(db: Db, { id, imagePath }: Pick<PackageStep, 'id' | 'imagePath'>) {
  const copies = onStep(db, id).filter(({ copyOf }) => copyOf);
  const sets = copies.map(({ picture: setId, copyOf }) => ({ copyOf, all: hiddenIn(db, setId) }));
  return (blur: BlurMark, shown = imagePath) => {
    const inSet = sets.flatMap(({ copyOf, all }) => {
      const same = all.filter(({ picture }) => picture === shown);
      return same.length > 0 ? same : all.filter(({ stepId }) => stepId === copyOf);
    });
    return inSet.some(({ picture, blurs }) =>
      blurs.some(
        (other) =>
          isAsStrong(other, blur) && (picture === shown ? isUnder(blur, [other]) : other.id === blur.id),
      ),
    );
  };
}

/**
 * Takes over only what differs. What was in a package has its members in another order, and an approval holds a
 * digest of their JSON text.
 */
function asStored<T extends object>(sent: T, known?: { here: T; packed: T }): T {
  if (!known) return sent;
  const fields = Object.entries(sent).map(([name, value]) => {
    const [here, packed] = [known.here, known.packed].map((step) => step[name as keyof T]);
    if (isDeepStrictEqual(value, packed)) return [name, here];
    return [name, name === 'settings' ? asStored(value, { here, packed } as never) : value];
  });
  return Object.fromEntries(fields);
}
