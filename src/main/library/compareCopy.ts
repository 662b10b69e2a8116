import type { Lists } from '@shared/applyOrder';
import type { Step } from '@shared/records';
import { childrenOf } from '@shared/steptree';
import type { KeyOf } from './sameSteps';

export const isOf =
  (insertId: string) =>
  ({ settings }: Pick<Step, 'settings'>) =>
    settings.sharedFrom?.insertId === insertId;

type CopyStep = Pick<Step, 'id' | 'title' | 'settings'>;

const originalOf = ({ settings }: CopyStep) => settings.sharedFrom?.original?.id;

/**
 * What a step of a copy has in common with that of its set. A copy names the steps of its set, unless an earlier version made
 * it or the set has other ids on this computer. Only then do titles tell, where as many steps have them, and places.
 */
export function copyKeys(set: readonly CopyStep[], copy: readonly CopyStep[]): KeyOf<CopyStep>[] {
  const originals = new Set(set.map(originalOf));
  const isNamed = copy.some((step) => originals.has(originalOf(step)));
  if (isNamed) return [originalOf];
  return [
    originalOf,
    ({ id }) => id,
    ({ title }, _, all) => `${all.filter((step) => step.title === title).length} ${title}`,
    (_, place, all) => `${place} ${all.length}`,
  ];
}

/** The order that these steps of a copy had in the set when they were last updated, or else have in the guide. */
export function orderBefore(copy: readonly Step[]): Lists {
  const isKnown = copy.every(({ settings }) => settings.sharedFrom?.original);
  const places = copy.map((step) => (isKnown ? step.settings.sharedFrom!.original! : step));
  const ids = new Map(places.map(({ id }, place) => [id, copy[place]!.id]));
  return childrenOf(
    places.map(({ id, parentId, orderIndex }) => ({
      id: ids.get(id)!,
      parentId: ids.get(parentId ?? '') ?? null,
      orderIndex,
    })),
  );
}
