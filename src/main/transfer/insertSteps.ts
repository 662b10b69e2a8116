import { isDeepStrictEqual } from 'node:util';
import { groupBy } from '@shared/groupBy';
import { relinkStep, type StepCopies } from '@shared/stepLinks';
import type { PackageStep } from '@shared/transfer/package/guidePackage';
import { sanitizePackage } from '@shared/transfer/package/sanitizePackage';
import { decidesNothing } from '../db/blurCounts';
import type { Db } from '../db/database';
import { hiddenIn, hiddenOn, withBlursOf, withHidden } from '../db/hidden';
import { insertRow } from '../db/insertRow';
import { toColumns } from '../db/stepColumns';
import { type KeyOf, sameSteps } from '../library/sameSteps';
import { linksHere } from './linksHere';
import { originOfPicture } from './pictureOrigin';

/** A step here, and as it would be in a package. */
interface KnownStep {
  here: PackageStep;
  packed: PackageStep;
}

export interface Arrival {
  /** The ids here by those of the package. */
  ids: StepCopies;
  /** By ids in the package. */
  known: ReadonlyMap<string, KnownStep>;
}

/**
 * A step that comes back is the same step, and keeps the id that it has here: approvals, versions and what is hidden go by it.
 * It is known by its id, also when it was deleted here. Where the package has none of the ids, as when a colleague sends it,
 * steps are known by likeness, then by their pictures.
 */
export function arrivalOf(
  steps: readonly PackageStep[],
  here: readonly PackageStep[],
  newId: (step: PackageStep) => string,
): Arrival {
  const stored = new Map(here.map((step) => [step.id, step]));
  // The package was sanitised too, which orders members and fills in missing ones.
  const packed = new Map(sanitizePackage({ guide: {}, steps: here }).steps.map((step) => [step.id, step]));
  const live = [...packed.values()].map((step) => ({ ...step, deletedAt: null }));
  const hasIds = steps.some(({ id }) => stored.has(id));
  const same = sameSteps(steps, live, [
    ({ id }) => id,
    ...(hasIds ? [] : [...likeness(steps, here), pictureOf]),
  ]);
  const known = new Map(
    [...same].map(([{ id }, own]) => [id, { here: stored.get(own.id)!, packed: packed.get(own.id)! }]),
  );
  return {
    ids: new Map(steps.map((step) => [step.id, known.get(step.id)?.here.id ?? newId(step)])),
    known,
  };
}

const pictureOf: KeyOf<PackageStep> = ({ imagePath }) => (imagePath ? originOfPicture(imagePath) : undefined);

/** Finds the ids of steps that are gone from the guide, but may be in its versions, by the pictures that they have shown. */
export function goneSteps(db: Db, guideId: string): (step: PackageStep) => string | undefined {
  const isThere = db.prepare('SELECT 1 FROM steps WHERE id = ?');
  const gone = hiddenIn(db, guideId).filter(({ stepId }) => !isThere.get(stepId));
  const ids = new Map(gone.map(({ picture, stepId }) => [originOfPicture(picture), stepId]));
  const taken = new Set<string>();
  return ({ imagePath }) => {
    const id = ids.get(originOfPicture(imagePath ?? ''));
    return id && !taken.has(id) && taken.add(id) ? id : undefined;
  };
}

/** Tells the steps that came here from a file or with an earlier version, and so have other ids. */
function likeness(...lists: (readonly PackageStep[])[]): KeyOf<PackageStep>[] {
  const times = lists.map((steps) => groupBy(steps, ({ createdAt }) => createdAt));
  const isAlone = (time: string) => times.every((byTime) => (byTime.get(time)?.length ?? 0) < 2);
  return [
    // Steps that were copied together were made at the same time.
    ({ createdAt, title, imagePath }) => `${createdAt} ${originOfPicture(imagePath ?? '')} ${title}`,
    ({ createdAt, title }) => createdAt + title,
    ({ createdAt }) => (isAlone(createdAt) ? createdAt : undefined),
  ];
}

interface StepContext extends Arrival {
  guideId: string;
  time: string;
  allLinks: boolean;
}

/** Adds the steps of a package to a guide without live ones, whose blurs were merged before. Needs a transaction. */
export function insertSteps(db: Db, steps: readonly PackageStep[], context: StepContext): void {
  // A step may come before its parent.
  db.pragma('defer_foreign_keys = ON');
  const { guideId, ids, known, time, allLinks } = context;
  const linkOf = linksHere(
    db,
    [...known.values()].map(({ here }) => here),
    allLinks,
  );
  for (const [place, step] of steps.toSorted((a, b) => a.orderIndex - b.orderIndex).entries()) {
    const id = ids.get(step.id)!;
    const { settings, ...content } = asStored(relinkStep(step, ids), known.get(step.id));
    const hidden = step.imagePath && hiddenOn(db, id, step.imagePath);
    const fields = {
      ...content,
      parentId: ids.get(step.parentId ?? '') ?? null,
      orderIndex: place,
      annotations: hidden ? withBlursOf(hidden, content.annotations) : content.annotations,
      settings: { ...settings, sharedFrom: linkOf(settings.sharedFrom) },
    };
    insertRow(db, 'steps', {
      ...toColumns(withHidden(db, { id, guideId }, fields, decidesNothing)),
      id,
      guide_id: guideId,
      created_at: step.createdAt,
      updated_at: time,
    });
  }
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
