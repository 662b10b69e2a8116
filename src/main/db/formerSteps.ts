import { createHash } from 'node:crypto';
import { renamer } from './copyStepRows';
import type { Db } from './database';
import { copyHidden, hiddenOn, keepOn, onStep } from './hidden';
import { missingFrom } from './hideAlso';
import type { StepTable } from './stepTable';

/**
 * Sync may bring back a step that was deleted here. It has its id again, and what was deleted stays in the trash as its
 * former self, under an id that is made of the step's.
 */
function formerId(id: string): string {
  const digest = createHash('sha256').update(id).digest('hex');
  return [
    digest.slice(0, 8),
    ...[8, 12, 16].map((at) => digest.slice(at, at + 4)),
    digest.slice(20, 32),
  ].join('-');
}

/** Gives up the ids of deleted steps for others that `arrive`. Needs a transaction. */
export function keepFormerSteps(
  db: Db,
  guideId: string,
  ids: readonly string[],
  arriving: readonly string[],
): void {
  db.pragma('defer_foreign_keys = ON');
  const rename = renamer(db);
  // An earlier version may hold a former self that was deleted for good.
  const isKnown = db.prepare(
    'SELECT 1 FROM steps WHERE id = @id UNION SELECT 1 FROM hidden WHERE step_id = @id',
  );
  for (const id of ids) {
    let former = formerId(id);
    while (arriving.includes(former) || isKnown.get({ id: former })) former = formerId(former);
    rename(id, former);
    copyHidden(db, id, former, guideId);
  }
}

/** What is hidden on a step that came back is hidden on its deleted selves too, whichever of them is live again. */
export function hideInFormerSteps(steps: StepTable, guideId: string): void {
  const { db } = steps;
  const rows = db.prepare('SELECT id, deleted_at FROM steps WHERE guide_id = ?').raw().all(guideId);
  const isDeleted = new Map(rows as [string, string | null][]);
  if (![...isDeleted.values()].some(Boolean)) return;
  // Former selves that were deleted for good still have their places here.
  const places = db.prepare('SELECT DISTINCT step_id FROM hidden WHERE guide_id = ?').pluck();
  const hiding = new Set(places.all(guideId));
  for (const [id, deletedAt] of isDeleted) {
    for (let former = formerId(id); hiding.has(former) || isDeleted.has(former); former = formerId(former)) {
      const formerDeletedAt = isDeleted.get(former);
      if (formerDeletedAt === undefined || !formerDeletedAt === !deletedAt) continue;
      const [live, gone] = deletedAt ? [former, id] : [id, former];
      const missing = missingFrom(onStep(db, live).map((on) => ({ ...on, stepId: gone })));
      for (const { picture } of onStep(db, gone)) {
        // A turned picture may have it by now from the one that it was turned from.
        const on = hiddenOn(db, gone, picture)!;
        const added = missing(on, on.uncovered);
        if (added.length > 0) keepOn(db, { ...on, blurs: [...on.blurs, ...added] });
      }
      steps.showHidden(gone);
    }
  }
}
