import type { StepRepo } from '../db/steps';

/**
 * The steps of reusable sets that show the same pictures as these copies. A copy is replaced when its set
 * changes, so what is hidden in its picture has to be hidden there too.
 */
export function originalsOf(steps: StepRepo, copyIds: readonly string[]): string[] {
  const originals = copyIds.flatMap((id) => {
    const copy = steps.get(id);
    const set = copy?.imagePath && copy.settings.sharedFrom?.guideId;
    return set ? steps.list(set).filter(({ imagePath }) => imagePath === copy.imagePath) : [];
  });
  return [...new Set(originals.map(({ id }) => id))];
}
