import { randomUUID } from 'node:crypto';
import type { StepSettings } from '@shared/records';
import { relinkStep, type StepCopies } from '@shared/stepLinks';
import type { PackageStep } from '@shared/transfer/package/guidePackage';
import type { Db } from '../db/database';
import { insertRow } from '../db/insertRow';
import { toColumns } from '../db/stepColumns';
import { linksHere } from './linksHere';
import { type StepPairs, unchangedSteps } from './unchangedSteps';

interface Arrival {
  /** The ids here by those of the package. */
  ids: StepCopies;
  /** The live steps of the guide that is replaced. */
  replaced: readonly PackageStep[];
  unchanged: StepPairs;
}

/** A step that comes again as it is keeps its id: an approval vouches for the ids too. */
export function arrivalOf(steps: readonly PackageStep[], replaced: readonly PackageStep[]): Arrival {
  const unchanged = unchangedSteps(steps, replaced);
  const ids = new Map(steps.map(({ id }) => [id, unchanged.get(id)?.id ?? randomUUID()]));
  return { ids, replaced, unchanged };
}

interface StepContext extends Arrival {
  guideId: string;
  time: string;
}

/** Adds the steps of a package to a guide without live ones. Needs a transaction. */
export function insertSteps(db: Db, steps: readonly PackageStep[], context: StepContext): void {
  // A step may come before its parent.
  db.pragma('defer_foreign_keys = ON');
  const { guideId, ids, replaced, unchanged, time } = context;
  const linkOf = linksHere(db, replaced, unchanged);
  for (const [place, step] of steps.toSorted((a, b) => a.orderIndex - b.orderIndex).entries()) {
    const { settings, ...content } = relinkStep(step, ids);
    const known = unchanged.get(step.id);
    const fields = {
      ...content,
      ...(known && { crop: known.crop, click: known.click, annotations: known.annotations }),
      parentId: ids.get(step.parentId ?? '') ?? null,
      orderIndex: place,
      settings: { ...(known ? asStored(known.settings, settings) : settings), sharedFrom: linkOf(step) },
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

/**
 * The settings of an unchanged step, with links and choices that lead to the steps here. What was in a package has
 * its members in another order, and an approval holds a digest of their JSON text.
 */
function asStored(stored: StepSettings, { textBlocks, branches }: StepSettings): StepSettings {
  const targets = branches.map(({ target }) => target);
  return {
    ...stored,
    textBlocks,
    branches: stored.branches.map((branch, place) => ({
      ...branch,
      target: targets[place] ?? branch.target,
    })),
  };
}
