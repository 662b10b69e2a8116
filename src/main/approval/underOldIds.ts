import type { StepState } from '@shared/records';
import { relinkStep } from '@shared/stepLinks';
import type { StepContent } from '../db/stepContent';

type Known = Pick<StepState, 'id' | 'title' | 'imagePath'>;

/**
 * The steps under the ids that they had earlier: those that were made reusable have made way for a copy with ids of its
 * own. Answers the same list when there are none.
 */
export function underOldIds<T extends StepContent>(steps: T[], earlier: readonly Known[]): T[] {
  const now = new Set(steps.map(({ id }) => id));
  const before = new Set(earlier.map(({ id }) => id));
  const gone = earlier.filter(({ id }) => !now.has(id));
  const ids = new Map<string, string>();
  for (const { id, title, imagePath } of steps) {
    if (before.has(id)) continue;
    const at = gone.findIndex((step) => step.title === title && step.imagePath === imagePath);
    if (at >= 0) ids.set(id, gone.splice(at, 1)[0]!.id);
  }
  if (ids.size === 0) return steps;
  const idOf = (id: string) => ids.get(id) ?? id;
  return steps.map((step) => ({
    ...relinkStep(step, ids),
    id: idOf(step.id),
    parentId: step.parentId && idOf(step.parentId),
  }));
}
