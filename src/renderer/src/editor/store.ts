import type { Guide, Step, StepSettings, StepState } from '@shared/records';
import { flattenSteps, type OutlineItem } from '@shared/steptree';
import { Turns } from '@shared/turns';
import { create } from 'zustand';
import { toast } from '@/components/dialogs';
import { attempt } from '@/lib/actions';
import { keepSame } from '@/lib/keepSame';
import { statesToApply } from './statesToApply';
import { ownOutcome, stillUndoable, type UndoEntry } from './undoEntry';

interface ChangeOptions<T> {
  /** The change rewrites titles or descriptions: undoing it brings the old ones back. */
  text?: boolean;
  /** The change adds blurs to the pictures of these steps, and nothing else. */
  scanned?: string[];
  /**
   * For a change that deletes steps for good: makes the steps that undoing it leads to out of those it
   * left and its result. Null when it cannot be undone.
   */
  undoTo?: ((after: StepState[], result: T) => StepState[]) | null;
}

type SelectMode = 'single' | 'toggle' | 'range';

interface EditorState {
  /** The open guide. */
  guideId: string | null;
  /** Undefined while it loads, null when it no longer exists. */
  guide: Guide | null | undefined;
  /** The live steps. A step that did not change stays the same object from load to load. */
  steps: Step[];
  /** The deleted steps, the newest first. */
  trash: Step[];
  /** The live steps in outline order, numbered. */
  flat: OutlineItem[];
  selected: string[];
  /** Where a range selection starts. */
  anchor: string | null;
  /** The step last clicked, focused or selected. */
  active: string | null;
  /** The newest entry last, as in `redoStack`. */
  undoStack: UndoEntry[];
  redoStack: UndoEntry[];
  /** While a change runs. Another one is then refused. */
  busy: boolean;
}

interface EditorStore extends EditorState {
  open(guideId: string): Promise<void>;
  close(): void;
  reload(): Promise<void>;
  select(id: string, mode?: SelectMode): void;
  setSelected(ids: string[]): void;
  setActive(id: string): void;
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
  /** Adds a change that has already been made, unless it changed nothing. */
  record(label: string, before: StepState[], after: StepState[]): void;
  undo(): Promise<void>;
  redo(): Promise<void>;
}

const MAX_ENTRIES = 100;

const nothingOpen = {
  guide: undefined,
  steps: [],
  trash: [],
  flat: [],
  selected: [],
  undoStack: [],
  redoStack: [],
} satisfies Partial<EditorState>;

/** The core tells of a change just before it answers who asked for it: both are served by one load. */
const GATHER_MS = 5;
let nextLoad: Promise<void> | null = null;

/** Large answers can overtake one another: what an older load brings after a newer one is out of date. */
let lastLoad = 0;
let shownLoad = 0;

/** Changes, undo and redo of a guide never overlap: each builds on the steps that the one before it left. */
const turns = new Turns();

type TypedSettings = Map<string, Partial<StepSettings>>;

/** What was typed into steps while a change of their guide runs, by the guide's id. */
const running = new Map<string, TypedSettings>();

export const useEditor = create<EditorStore>((set, get) => {
  /** Entries hold every step of the guide twice: what did not change is shared between them. */
  function push(label: string, statesBefore: StepState[], statesAfter: StepState[]): void {
    const { undoStack } = get();
    const before = keepSame(undoStack.at(-1)?.after, statesBefore);
    const entry = { label, before, after: keepSame(before, statesAfter) };
    set({ undoStack: [...undoStack, entry].slice(-MAX_ENTRIES), redoStack: [] });
  }

  async function load(): Promise<void> {
    const { guideId } = get();
    if (!guideId) return;
    const current = ++lastLoad;
    const [guide, steps, trash] = await Promise.all([
      api.guides.get(guideId),
      api.steps.list(guideId),
      api.steps.listTrash(guideId),
    ]);
    const now = get();
    if (now.guideId !== guideId || current < shownLoad) return;
    shownLoad = current;
    const live = new Set(steps.map((step) => step.id));
    set({
      guide: keepSame(now.guide, guide),
      steps: keepSame(now.steps, steps),
      trash: keepSame(now.trash, trash),
      flat: keepSame(now.flat, flattenSteps(steps)),
      selected: now.selected.every((id) => live.has(id))
        ? now.selected
        : now.selected.filter((id) => live.has(id)),
      active: now.active !== null && live.has(now.active) ? now.active : null,
    });
  }

  async function runChange<T>(
    guideId: string,
    label: string,
    change: (guideId: string) => T | Promise<T>,
    { text, scanned, undoTo }: ChangeOptions<T> = {},
    typed?: TypedSettings,
  ): Promise<T> {
    const before = await api.steps.snapshot(guideId, { text });
    const result = await change(guideId);
    const after = ownOutcome(before, await api.steps.snapshot(guideId, { text }), scanned);
    if (get().guideId !== guideId) return result;
    if (undoTo !== undefined)
      set({ undoStack: stillUndoable(get().undoStack, before, after), redoStack: [] });
    if (undoTo !== null) push(label, undoTo?.(after, result) ?? withTyped(before, typed), after);
    return result;
  }

  /** Takes the newest entry off one stack, brings its steps to one side of it, and puts it on the other. */
  async function travel(kind: 'undo' | 'redo'): Promise<void> {
    const { guideId } = get();
    if (!guideId) return;
    const [taken, given] =
      kind === 'undo' ? (['undoStack', 'redoStack'] as const) : (['redoStack', 'undoStack'] as const);
    const step = async () => {
      const entry = get()[taken].at(-1);
      if (!entry || get().guideId !== guideId) return;
      const [from, to] = kind === 'undo' ? [entry.after, entry.before] : [entry.before, entry.after];
      const text = to.some((state) => state.title !== undefined);
      const present = keepSame(from, await api.steps.snapshot(guideId, { text }));
      const next = keepSame(to, statesToApply(from, to, present));
      await api.steps.applySnapshot(guideId, next);
      if (get().guideId !== guideId) return;
      // The way back leads to what the person saw, with what was typed since the change.
      const [before, after] = kind === 'undo' ? [next, present] : [present, next];
      set((now) => ({
        [taken]: now[taken].filter((other) => other !== entry),
        [given]: [...now[given], { ...entry, before, after }],
      }));
      toast(`${kind === 'undo' ? 'Undid' : 'Redid'}: ${entry.label}`);
    };
    await attempt(async () => {
      await turns.run(guideId, step);
      await get().reload();
    });
  }

  return {
    ...nothingOpen,
    guideId: null,
    anchor: null,
    active: null,
    busy: false,

    async open(guideId) {
      if (guideId !== get().guideId) {
        set({ ...nothingOpen, guideId, anchor: null, active: null, busy: running.has(guideId) });
      }
      await load();
    },

    close: () => set({ ...nothingOpen, guideId: null }),

    reload() {
      nextLoad ??= new Promise((resolve, reject) => {
        setTimeout(() => {
          nextLoad = null;
          load().then(resolve, reject);
        }, GATHER_MS);
      });
      return nextLoad;
    },

    select(id, mode = 'single') {
      const { selected, anchor, flat } = get();
      if (mode === 'toggle') {
        const others = selected.filter((other) => other !== id);
        set({
          selected: others.length < selected.length ? others : [...selected, id],
          anchor: id,
          active: id,
        });
      } else if (mode === 'range' && anchor) {
        set({ selected: stretch(flat, anchor, id), active: id });
      } else {
        set({ selected: [id], anchor: id, active: id });
      }
    },

    setSelected: (selected) => set({ selected }),
    setActive: (active) => set({ active }),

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

    record(label, before, after) {
      if (JSON.stringify(before) !== JSON.stringify(after)) push(label, before, after);
    },

    undo: () => travel('undo'),
    redo: () => travel('redo'),
  };
});

/** The ids from one step to the other in outline order, or only the second when the first is gone. */
function stretch(flat: readonly OutlineItem[], from: string, to: string): string[] {
  const ids = flat.map((item) => item.id);
  const [start, end] = [ids.indexOf(from), ids.indexOf(to)].toSorted((a, b) => a - b) as [number, number];
  return start < 0 ? [to] : ids.slice(start, end + 1);
}

function withTyped(states: StepState[], typed: TypedSettings | undefined): StepState[] {
  if (!typed?.size) return states;
  return states.map((state) => ({ ...state, settings: { ...state.settings, ...typed.get(state.id) } }));
}

/** Tells a running change that these settings were written beside it: undoing it then leaves them. */
export function keepWhenUndone(step: Pick<Step, 'id' | 'guideId'>, settings: Partial<StepSettings>): void {
  const typed = running.get(step.guideId);
  typed?.set(step.id, { ...typed.get(step.id), ...settings });
}

/** The live step of the open guide. */
export function stepById(id: string | null | undefined): Step | undefined {
  return id ? useEditor.getState().steps.find((step) => step.id === id) : undefined;
}
