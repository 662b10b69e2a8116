import { isBlur } from '@shared/annotations';
import type { StepState } from '@shared/records';
import { applyDifference } from './applyDifference';

/** One change that can be undone, with the steps as they were on either side of it. */
export interface UndoEntry {
  /** What was done, in the person's words: "Add step". */
  label: string;
  before: StepState[];
  after: StepState[];
}

/**
 * The steps after a change, without the blurs that came or changed beside it while it ran, so that undoing it leaves them
 * alone. What adds blurs itself passes `addBlurs`.
 */
export function ownOutcome(before: StepState[], after: StepState[]): StepState[] {
  const start = new Map(before.map((state) => [state.id, state]));
  return after.map((state) => {
    const old = start.get(state.id);
    if (!old || old.imagePath !== state.imagePath) return state;
    const known = new Map(old.annotations.map((mark) => [mark.id, mark]));
    const annotations = state.annotations.flatMap((mark) =>
      isBlur(mark) ? (known.get(mark.id) ?? []) : mark,
    );
    return { ...state, annotations };
  });
}

/** The present steps after undoing or redoing the entry, or null when that no longer changes anything. */
export function travelled({ before, after }: UndoEntry, kind: 'undo' | 'redo', present: StepState[]) {
  const [from, to] = kind === 'undo' ? [after, before] : [before, after];
  const next = applyDifference(from, to, present);
  return next !== present || from === to ? next : null;
}

/** What `offered` left out. It may have seen the steps in the middle of a change that is recorded later. */
const wholeStacks = new WeakMap<UndoEntry[], UndoEntry[]>();

export const whole = (stack: UndoEntry[]) => wholeStacks.get(stack) ?? stack;

/** Without the newest entries that can no longer change anything: the last one is what the person is offered. */
export function offered(stack: UndoEntry[], kind: 'undo' | 'redo', present: StepState[]): UndoEntry[] {
  const all = whole(stack);
  const rest = all.slice(0, all.findLastIndex((entry) => travelled(entry, kind, present)) + 1);
  wholeStacks.set(rest, all);
  return rest;
}
