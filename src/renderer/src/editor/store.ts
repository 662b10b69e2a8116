import type { Guide, Step } from '@shared/records';
import { flattenSteps, type OutlineItem } from '@shared/steptree';
import { create } from 'zustand';
import { keepSame } from '@/lib/keepSame';
import { reloadAfterEdits } from '@/stores/unsavedEdits';
import { isChanging, type UndoActions, type UndoState, undoActions } from './undo';
import { offered } from './undoEntry';

type SelectMode = 'single' | 'toggle' | 'range';

interface EditorState extends UndoState {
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
  /** The steps whose cards had the keyboard last, the newest first. */
  workedOn: string[];
}

interface EditorStore extends EditorState, UndoActions {
  open(guideId: string): Promise<void>;
  close(): void;
  reload(): Promise<void>;
  select(id: string, mode?: SelectMode): void;
  setSelected(ids: string[]): void;
  setActive(id: string): void;
  workOn(id: string): void;
}

const nothingOpen = {
  guide: undefined,
  steps: [],
  trash: [],
  flat: [],
  selected: [],
  workedOn: [],
  undoStack: [],
  redoStack: [],
} satisfies Partial<EditorState>;

/** Their cards stay, and each costs time with every change of the guide. */
const MOST_WORKED_ON = 20;

/** The core tells of a change just before it answers who asked for it: both are served by one load. */
const GATHER_MS = 5;
let nextLoad: Promise<void> | null = null;

/** Large answers can overtake one another: what an older load brings after a newer one is out of date. */
let lastLoad = 0;
let shownLoad = 0;

export const useEditor = create<EditorStore>((set, get) => {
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
      undoStack: offered(now.undoStack, 'undo', [...steps, ...trash]),
      redoStack: offered(now.redoStack, 'redo', [...steps, ...trash]),
      flat: keepSame(now.flat, flattenSteps(steps)),
      selected: now.selected.every((id) => live.has(id))
        ? now.selected
        : now.selected.filter((id) => live.has(id)),
      active: now.active !== null && live.has(now.active) ? now.active : null,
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
        set({ ...nothingOpen, guideId, anchor: null, active: null, busy: isChanging(guideId) });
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

    workOn(id) {
      const others = get().workedOn.filter((other) => other !== id);
      set({ active: id, workedOn: [id, ...others].slice(0, MOST_WORKED_ON) });
    },

    ...undoActions(set, get),
  };
});

reloadAfterEdits(() => useEditor.getState().reload());

/** The ids from one step to the other in outline order, or only the second when the first is gone. */
function stretch(flat: readonly OutlineItem[], from: string, to: string): string[] {
  const ids = flat.map((item) => item.id);
  const [start, end] = [ids.indexOf(from), ids.indexOf(to)].toSorted((a, b) => a - b) as [number, number];
  return start < 0 ? [to] : ids.slice(start, end + 1);
}

/** The live step of the open guide. */
export function stepById(id: string | null | undefined): Step | undefined {
  return id ? useEditor.getState().steps.find((step) => step.id === id) : undefined;
}
