import { isBlur } from '@shared/annotations';
import type { StepState } from '@shared/records';
import { childrenOf } from '@shared/steptree';
import { keepSame } from '@/lib/keepSame';

/** One change that can be undone, with the steps as they were on either side of it. */
export interface UndoEntry {
  /** What was done, in the person's words: "Add step". */
  label: string;
  before: StepState[];
  after: StepState[];
}

/**
 * The steps after a change, without what came beside it while it ran, so that undoing it leaves that alone.
 * A change adds blurs only to the pictures that it scans, and one that scans adds no steps.
 */
export function ownOutcome(before: StepState[], after: StepState[], scanned: string[] = []): StepState[] {
  const start = new Map(before.map((state) => [state.id, state]));
  return after.flatMap((state) => {
    const old = start.get(state.id);
    if (!old) return scanned.length > 0 ? [] : state;
    if (old.imagePath !== state.imagePath || scanned.includes(state.id)) return state;
    const known = new Set(old.annotations.map((mark) => mark.id));
    return { ...state, annotations: state.annotations.filter((mark) => !isBlur(mark) || known.has(mark.id)) };
  });
}

/**
 * What is left of a history after a change deleted steps for good. An entry that changed these steps would
 * claim to undo what it cannot, one with choices that lead to them would bring these back, and the older
 * entries build on it.
 */
export function stillUndoable(history: UndoEntry[], before: StepState[], after: StepState[]): UndoEntry[] {
  const left = new Set(after.map((state) => state.id));
  const gone = new Set(before.filter((state) => !left.has(state.id)).flatMap(namesOf));
  const isGone = (state: StepState) => namesOf(state).some((name) => gone.has(name));
  const leadsToGone = (state: StepState) => state.settings.branches.some(({ target }) => gone.has(target));
  const isAboutThem = ({ before, after }: UndoEntry) => {
    const earlier = ranked(before, after).filter(isGone);
    const later = ranked(after, before).filter(isGone);
    return keepSame(earlier, later) !== earlier || [...before, ...after].some(leadsToGone);
  };
  return history.slice(history.findLastIndex(isAboutThem) + 1);
}

/**
 * Whether a step that the change touched is still in the guide. A sync that brings in a newer version gives the
 * guide new steps, and only what was deleted before stays.
 */
export function stillApplies({ before, after }: UndoEntry, present: StepState[]): boolean {
  const [start, end] = [ranked(before, after), ranked(after, before)];
  const same = keepSame(start, end);
  if (same === start) return true;
  const [earlier, later] = [new Set(start), new Set(same)];
  const touched = [
    ...start.filter((state) => !later.has(state)),
    ...same.filter((state) => !earlier.has(state)),
  ];
  const there = new Set(present.flatMap(namesOf));
  return touched.flatMap(namesOf).some((name) => there.has(name));
}

/** A linked copy had other steps before each update of its set. */
const namesOf = ({ id, settings }: StepState) =>
  settings.sharedFrom ? [id, settings.sharedFrom.insertId] : [id];

/** With places counted only among the siblings on both sides: one that came or went has moved nobody. */
function ranked(side: StepState[], other: StepState[]): StepState[] {
  const there = new Map(other.map((state) => [state.id, state]));
  const lists = childrenOf(
    side.filter(({ id, parentId, deletedAt }) => {
      const twin = there.get(id);
      return deletedAt === null && twin?.deletedAt === null && twin.parentId === parentId;
    }),
  );
  return side.map((state) => ({ ...state, orderIndex: lists.get(state.parentId)?.indexOf(state.id) ?? -1 }));
}
