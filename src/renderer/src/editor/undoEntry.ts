import { isBlur } from '@shared/annotations';
import type { StepState } from '@shared/records';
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
 * Only a scan adds blurs to a picture that was there, and a scan adds no steps.
 */
export function ownOutcome(before: StepState[], after: StepState[], isScan: boolean): StepState[] {
  const start = new Map(before.map((state) => [state.id, state]));
  if (isScan) return after.filter((state) => start.has(state.id));
  return after.map((state) => {
    const old = start.get(state.id);
    if (old?.imagePath !== state.imagePath) return state;
    const known = new Set(old.annotations.map((mark) => mark.id));
    return { ...state, annotations: state.annotations.filter((mark) => !isBlur(mark) || known.has(mark.id)) };
  });
}

/**
 * What is left of a history after a change deleted steps for good. An entry about these steps would claim
 * to undo what it cannot, and the older ones build on it.
 */
export function stillUndoable(history: UndoEntry[], before: StepState[], after: StepState[]): UndoEntry[] {
  const left = new Set(after.map((state) => state.id));
  // A linked copy had other steps before each update of its set.
  const gone = before
    .filter((state) => !left.has(state.id))
    .flatMap(({ id, settings }) => (settings.sharedFrom ? [id, settings.sharedFrom.insertId] : id));
  const isAboutThem = (entry: UndoEntry) =>
    changedStates(entry).some((state) => gone.some((id) => state.includes(id)));
  return history.slice(history.findLastIndex(isAboutThem) + 1);
}

/** As text, in which a step is also named by the choices and links that lead to it. */
function changedStates({ before, after }: UndoEntry): string[] {
  const shared = keepSame(before, after);
  const [earlier, later] = [new Set(before), new Set(shared)];
  return [...before, ...shared]
    .filter((state) => earlier.has(state) !== later.has(state))
    .map((state) => JSON.stringify(state));
}
