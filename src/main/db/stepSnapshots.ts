import { isDeepStrictEqual } from 'node:util';
import { type BlurMark, isBlur } from '@shared/annotations';
import type { StepState } from '@shared/records';
import { type Decides, decidesNothing, isSameBlur } from './blurCounts';
import { transaction } from './database';
import { hiddenOn } from './hidden';
import type { StepTable } from './stepTable';

const STATE_FIELDS = [
  'parentId',
  'orderIndex',
  'status',
  'skipped',
  'imagePath',
  'originalImagePath',
  'annotations',
  'click',
  'crop',
  'settings',
  'deletedAt',
] as const;

const TEXT_FIELDS = ['title', 'description'] as const;

/** For undoing a change that ended with these blurs, or with all. What somebody made of them since is not undone. */
export const undoesBlurs =
  (changed?: readonly BlurMark[]): Decides =>
  (blur) =>
    !changed || changed.some((other) => other.id === blur.id && isSameBlur(other, blur));

/** The state of every step of the guide, live and trashed, in an order that depends only on what is stored. */
export function takeSnapshot(steps: StepTable, guideId: string, withText: boolean): StepState[] {
  return steps.listAll(guideId).map((step) => ({
    id: step.id,
    ...pick(step, STATE_FIELDS),
    ...(step.capture?.element?.bounds && { controlBounds: step.capture.element.bounds }),
    ...(withText && pick(step, TEXT_FIELDS)),
  }));
}

/**
 * Brings the guide's steps back to these states. Steps made since go to the trash; purged ones stay away, and
 * what was nested under them comes to the top level.
 */
export function applySnapshot(
  steps: StepTable,
  guideId: string,
  states: readonly StepState[],
  decides: Decides,
): void {
  const { db } = steps;
  transaction(db, () => {
    const now = steps.clock();
    const stored = new Map(steps.listAll(guideId).map((step) => [step.id, step]));
    for (const state of states) {
      const step = stored.get(state.id);
      if (!step) continue;
      const hasText = TEXT_FIELDS.every((field) => state[field] !== undefined);
      const fields = pick(state, hasText ? [...STATE_FIELDS, ...TEXT_FIELDS] : STATE_FIELDS);
      if (!stored.has(fields.parentId ?? '')) fields.parentId = null;
      const changed = keysOf(fields).filter((field) => !isDeepStrictEqual(fields[field], step[field]));
      if (changed.length === 0) continue;
      // Moving is no change of the step itself: pages would load its picture again.
      const onlyMoved = changed.every((field) => field === 'parentId' || field === 'orderIndex');
      const isBack = changed.includes('imagePath');
      // The marks belong to the picture, even where they are the same.
      if (isBack && !changed.includes('annotations')) changed.push('annotations');
      // A linked step hides what its set does, and a picture that comes back what was hidden there last.
      const isLinked =
        state.settings.sharedFrom && step.settings.sharedFrom && hiddenOn(db, step.id, state.imagePath ?? '');
      if (isLinked) fields.annotations = fields.annotations.filter((mark) => !isBlur(mark));
      const known = isLinked || isBack ? decidesNothing : decides;
      steps.write(state.id, pick(fields, changed), onlyMoved ? step.updatedAt : now, known);
      if (isBack && state.controlBounds && step.capture?.element) {
        const element = { ...step.capture.element, bounds: state.controlBounds };
        steps.write(state.id, { capture: { ...step.capture, element } }, now);
      }
    }
    const kept = new Set(states.map((state) => state.id));
    const discard = db.prepare('UPDATE steps SET deleted_at = ? WHERE id = ?');
    for (const { id } of steps.treeItems(guideId)) if (!kept.has(id)) discard.run(now, id);
    steps.touchGuides([guideId]);
  });
}

const keysOf = Object.keys as <T extends object>(record: T) => (keyof T)[];

function pick<T, K extends keyof T>(from: T, keys: readonly K[]): Pick<T, K> {
  return Object.fromEntries(keys.map((key) => [key, from[key]])) as Pick<T, K>;
}
