import type { Lists } from '@shared/applyOrder';
import type { Step } from '@shared/records';
import { childrenOf } from '@shared/steptree';
import type { KeyOf } from './sameSteps';

export const isOf =
  (insertId: string) =>
  ({ settings }: Pick<Step, 'settings'>) =>
    settings.sharedFrom?.insertId === insertId;

/**
 * A copy names the steps of its set, unless an earlier version made it or the set has other ids on this computer. Where
 * steps were added or removed since, places tell nothing, and titles only those that as many steps have.
 */
export const COPY_KEYS: KeyOf<Pick<Step, 'id' | 'title' | 'settings'>>[] = [
  ({ settings }) => settings.sharedFrom?.original?.id,
  ({ id }) => id,
  ({ title }, _, all) => `${all.filter((step) => step.title === title).length} ${title}`,
  (_, place, all) => `${place} ${all.length}`,
];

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
