import { randomUUID } from 'node:crypto';
import type { Annotation } from '@shared/annotations';
import { relinkStep, type StepCopies } from '@shared/stepLinks';
import type { PackageStep } from '@shared/transfer/package/guidePackage';
import type { Db } from '../db/database';
import { insertRow } from '../db/insertRow';
import { toColumns } from '../db/stepColumns';

export function newStepIds(steps: readonly PackageStep[]): StepCopies {
  return new Map(steps.map(({ id }) => [id, randomUUID()]));
}

interface StepContext {
  guideId: string;
  ids: StepCopies;
  /** The names of the pictures here by those of the package. */
  pictures: ReadonlyMap<string, string>;
  time: string;
}

/** Adds the steps of a package to a guide without live ones. Needs a transaction. */
export function insertSteps(db: Db, steps: readonly PackageStep[], context: StepContext): void {
  // A step may come before its parent.
  db.pragma('defer_foreign_keys = ON');
  const sets = reusableSets(db);
  const { guideId, ids, time } = context;
  for (const [place, step] of steps.toSorted((a, b) => a.orderIndex - b.orderIndex).entries()) {
    const { settings, ...content } = withPictures(relinkStep(step, ids), context.pictures);
    const { sharedFrom } = settings;
    const fields = {
      ...content,
      parentId: ids.get(step.parentId ?? '') ?? null,
      orderIndex: place,
      settings: { ...settings, sharedFrom: sharedFrom && sets.has(sharedFrom.guideId) ? sharedFrom : null },
    };
    insertRow(db, 'steps', {
      ...toColumns(fields),
      id: ids.get(step.id),
      guide_id: guideId,
      created_at: step.createdAt,
      updated_at: time,
    });
  }
}

function withPictures(step: PackageStep, names: ReadonlyMap<string, string>): PackageStep {
  const here = (name: string | null) => names.get(name ?? '') ?? null;
  return {
    ...step,
    imagePath: here(step.imagePath),
    originalImagePath: here(step.originalImagePath),
    annotations: step.annotations.flatMap((mark): Annotation[] => {
      if (mark.kind !== 'image') return [mark];
      const file = here(mark.file);
      return file ? [{ ...mark, file }] : [];
    }),
  };
}

/** Steps stay linked to a set of reusable steps only where that set is. */
function reusableSets(db: Db): Set<string> {
  const ids = db
    .prepare(`SELECT id FROM guides WHERE iif(json_valid(settings), settings ->> '$.reusable', 0) = 1`)
    .pluck()
    .all();
  return new Set(ids as string[]);
}
