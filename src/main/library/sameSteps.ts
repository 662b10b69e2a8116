import type { Step } from '@shared/records';

type Kept = Pick<Step, 'deletedAt'>;
type Known = Pick<Step, 'id'>;

/** What the same step has in common in two lists. Nothing where it has no such thing. */
export type KeyOf<T> = (step: T, place: number, all: readonly T[]) => string | undefined;

/**
 * Finds the steps that a guide has already, by the surest key that each has in common with one. Among equal ones the id
 * tells. What a person deleted is known by the first key only, and else stays in the trash.
 */
export function sameSteps<S extends Known, H extends Kept & Known>(
  steps: readonly S[],
  here: readonly H[],
  keys: readonly KeyOf<S | H>[],
): Map<S, H> {
  const found = new Map<S, H>();
  const taken = new Set<H>();
  const shown = here.filter((step) => !step.deletedAt);
  for (const [rank, keyOf] of keys.entries()) {
    const candidates = new Map<string | undefined, H[]>();
    for (const [place, step] of (rank === 0 ? here : shown).entries()) {
      if (taken.has(step)) continue;
      const key = keyOf(step, place, shown);
      candidates.set(key, [...(candidates.get(key) ?? []), step]);
    }
    for (const [place, step] of steps.entries()) {
      const key = found.has(step) ? undefined : keyOf(step, place, steps);
      const alike = key === undefined ? [] : (candidates.get(key) ?? []);
      const sameId = alike.findIndex(({ id }) => id === step.id);
      const [same] = alike.splice(Math.max(0, sameId), 1);
      if (!same) continue;
      found.set(step, same);
      taken.add(same);
    }
  }
  return found;
}
