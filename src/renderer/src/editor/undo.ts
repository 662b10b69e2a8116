import { isBlur } from '@shared/annotations';
import type { Step, StepSettings, StepState } from '@shared/records';
import { Turns } from '@shared/turns';
import { toast } from '@/components/dialogs';
import { attempt } from '@/lib/actions';
import { keepSame } from '@/lib/keepSame';
import { ownOutcome, travelled, type UndoEntry, whole } from './undoEntry';

interface ChangeOptions<T> {
  /** The change rewrites titles or descriptions: undoing it brings the old ones back. */
  text?: boolean;
  /** For a change that deletes steps for good: what undoing it makes of each step that it left. */
  undoTo?: (after: StepState, result: T) => StepState;
}

export interface UndoState {
  /** The newest entry last, as in `redoStack`. */
  undoStack: UndoEntry[];
  redoStack: UndoEntry[];
  /** While a change runs. Another one is then refused. */
  busy: boolean;
}

export interface UndoActions {
  /**
   * Runs one undoable change of the open guide's steps. Answers undefined when it was refused, because
   * another runs, or when it failed, which the person is then told.
   */
  mutate<T>(
    label: string,
    change: (guideId: string) => T | Promise<T>,
    options?: ChangeOptions<T>,
  ): Promise<T | undefined>;
  /**
   * Runs a change that stores what was typed into a guide: it is never refused. Without a label, while
   * another change runs, or once another guide is open, it leaves no undo entry. A failure is the caller's
   * to tell.
   */
  commit(guideId: string, change: () => Promise<void>, label?: string): Promise<void>;
  /**
   * Adds a change that has already been made, unless it changed nothing. Others may have begun after it: it comes right behind
   * the `earlier` ones.
   */
  record(label: string, before: StepState[], after: StepState[], earlier?: readonly UndoEntry[]): void;
  undo(): Promise<void>;
  redo(): Promise<void>;
}

/** What undo needs of the editor's store. */
interface UndoHost extends UndoState {
  guideId: string | null;
  reload(): Promise<void>;
}

const MAX_ENTRIES = 100;

/** Changes, undo and redo of a guide never overlap: each builds on the steps that the one before it left. */
const turns = new Turns();

type TypedSettings = Map<string, Partial<StepSettings>>;

/** What was typed into steps while a change of their guide runs, by the guide's id. */
const running = new Map<string, TypedSettings>();

export const isChanging = (guideId: string) => running.has(guideId);

export function undoActions(
  set: (patch: Partial<UndoState> | ((now: UndoState) => Partial<UndoState>)) => void,
  get: () => UndoHost,
): UndoActions {
  /** Entries hold every step of the guide twice: what did not change is shared between them. */
  function push(
    label: string,
    statesBefore: StepState[],
    statesAfter: StepState[],
    earlier?: readonly UndoEntry[],
  ): void {
    const undoStack = whole(get().undoStack);
    const place = earlier
      ? undoStack.findLastIndex((entry) => earlier.includes(entry)) + 1
      : undoStack.length;
    const before = keepSame(undoStack[place - 1]?.after, statesBefore);
    const entry = { label, before, after: keepSame(before, statesAfter) };
    set({ undoStack: undoStack.toSpliced(place, 0, entry).slice(-MAX_ENTRIES), redoStack: [] });
  }

  async function runChange<T>(
    guideId: string,
    label: string,
    change: (guideId: string) => T | Promise<T>,
    { text, undoTo }: ChangeOptions<T> = {},
    typed?: TypedSettings,
  ): Promise<T> {
    const before = await api.steps.snapshot(guideId, { text });
    const result = await change(guideId);
    const after = ownOutcome(before, await api.steps.snapshot(guideId, { text }));
    const undone = undoTo ? after.map((state) => undoTo(state, result)) : withTyped(before, typed);
    if (get().guideId === guideId) push(label, undone, after);
    return result;
  }

  /** Takes the newest entry off one stack, brings its steps to one side of it, and puts it on the other. */
  async function travel(kind: 'undo' | 'redo'): Promise<void> {
    const { guideId } = get();
    if (!guideId) return;
    const [taken, given] =
      kind === 'undo' ? (['undoStack', 'redoStack'] as const) : (['redoStack', 'undoStack'] as const);
    await attempt(async () => {
      await turns.run(guideId, async () => {
        const entry = get()[taken].at(-1);
        if (!entry || get().guideId !== guideId) return;
        const text = entry.before.some((state) => state.title !== undefined);
        const present = keepSame(entry.after, await api.steps.snapshot(guideId, { text }));
        const next = travelled(entry, kind, present);
        const left = kind === 'undo' ? entry.after : entry.before;
        const blurs = left.flatMap((state) => state.annotations.filter(isBlur));
        if (next) await api.steps.applySnapshot(guideId, next, blurs);
        if (get().guideId !== guideId) return;
        set((now) => ({ [taken]: whole(now[taken]).filter((other) => other !== entry) }));
        if (!next) return;
        // The way back leads to what the person saw, with what was typed since the change.
        const [before, after] = kind === 'undo' ? [next, present] : [present, next];
        set((now) => ({ [given]: [...whole(now[given]), { ...entry, before, after }] }));
        toast(`${kind === 'undo' ? 'Undid' : 'Redid'}: ${entry.label}`);
      });
      await get().reload();
    });
  }

  return {
    async mutate(label, change, options) {
      const { guideId } = get();
      if (!guideId || running.has(guideId)) return undefined;
      const typed: TypedSettings = new Map();
      running.set(guideId, typed);
      set({ busy: true });
      return turns.run(guideId, async () => {
        try {
          return await attempt(() => runChange(guideId, label, change, options, typed));
        } finally {
          running.delete(guideId);
          if (get().guideId === guideId) set({ busy: false });
          await get().reload();
        }
      });
    },

    async commit(guideId, change, label) {
      if (running.has(guideId) || get().guideId !== guideId) await change();
      else await turns.run(guideId, () => (label ? runChange(guideId, label, change) : change()));
      await get().reload();
    },

    record(label, before, after, earlier) {
      if (JSON.stringify(before) !== JSON.stringify(after)) push(label, before, after, earlier);
    },

    undo: () => travel('undo'),
    redo: () => travel('redo'),
  };
}

function withTyped(states: StepState[], typed: TypedSettings | undefined): StepState[] {
  return states.map((state) => ({ ...state, settings: { ...state.settings, ...typed?.get(state.id) } }));
}

/** Tells a running change that these settings were written beside it: undoing it then leaves them. */
export function keepWhenUndone(step: Pick<Step, 'id' | 'guideId'>, settings: Partial<StepSettings>): void {
  const typed = running.get(step.guideId);
  typed?.set(step.id, { ...typed.get(step.id), ...settings });
}
