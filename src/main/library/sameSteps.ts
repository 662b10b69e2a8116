import type { Step } from '@shared/records';

type Kept = Pick<Step, 'deletedAt' | 'settings'>;
type Known = Pick<Step, 'id'>;

/** What the same step has in common in two lists. Nothing where it has no such thing. */
export type KeyOf<T> = (step: T, place: number, all: readonly T[]) => string | undefined;

/** Whether the step only left its guide because its set had no steps. Whoever restores it ends that. */
export function isWaiting({ deletedAt, settings: { sharedFrom } }: Kept): boolean {
  if (!deletedAt || !sharedFrom?.behind) return false;
  return deletedAt === (sharedFrom.leftAt ?? deletedAt);
}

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
  const shown = here.filter((step) => !step.deletedAt || isWaiting(step));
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
