import type { TreeItem } from '../../steptree';
import { LIMITS } from './limits';

/** Mends the parents of steps whose ids are unique: none is missing, in a circle or too deep afterwards. */
export function fixStructure(steps: readonly TreeItem[]): void {
  const byId = new Map(steps.map((step) => [step.id, step]));
  const parentOf = ({ parentId }: TreeItem) => (parentId === null ? undefined : byId.get(parentId));

  for (const step of steps) if (step.parentId === step.id || !parentOf(step)) step.parentId = null;

  for (const step of steps) {
    const met = new Set<TreeItem>();
    for (let at: TreeItem | undefined = step; at; at = parentOf(at)) {
      if (met.has(at)) {
        step.parentId = null;
        break;
      }
      met.add(at);
    }
  }

  for (const step of steps.toSorted((a, b) => a.orderIndex - b.orderIndex)) {
    const ancestors: string[] = [];
    for (let at = parentOf(step); at; at = parentOf(at)) ancestors.push(at.id);
    if (ancestors.length > LIMITS.depth) step.parentId = ancestors[ancestors.length - LIMITS.depth]!;
  }
}
