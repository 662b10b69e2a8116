import { emptySop, normalizeSop, type SopInfo } from '@shared/export/sop';
import type { Guide } from '@shared/records';
import { exportableSteps } from '@shared/steptree';
import { createStore } from 'zustand';
import { attempt } from '@/lib/actions';

/** Shorter than the preview's pause, so that a preview reads what was saved. */
const SAVE_MS = 400;

/** Takes the document info as it is then: an approval may fill it in between typing and saving. */
export type SopEdit = (sop: SopInfo) => Partial<SopInfo>;

export interface GuideState {
  status: 'loading' | 'read' | 'failed';
  /** The guide previewed. Once read, null means an empty library. */
  guide: Guide | null;
  stepCount: number;
  sop: SopInfo;
  /** Reads the guide, also again once somebody else may have changed it. */
  load(): Promise<void>;
  editSop(edit: SopEdit): void;
  /** Sends a save that is still waiting. */
  flush(): void;
}

/** The studio's guide and its document info. Without `guideId`, the guide changed last, which is only read. */
export function createGuideStore(guideId: string | undefined) {
  let waiting: ReturnType<typeof setTimeout> | null = null;
  let stored = emptySop;
  /** Those that are not known to be saved. */
  let edits: readonly SopEdit[] = [];
  const changes = () => {
    const made: Partial<SopInfo> = {};
    for (const edit of edits) Object.assign(made, edit({ ...stored, ...made }));
    return made;
  };

  return createStore<GuideState>((set, get) => ({
    status: 'loading',
    guide: null,
    stepCount: 0,
    sop: emptySop,

    async load() {
      const known = edits;
      try {
        const id = guideId ?? (await api.guides.list({ sortBy: 'updatedAt', sortDir: 'desc' }))[0]?.id;
        if (!id) return set({ status: 'read' });
        const [guide, steps] = await Promise.all([api.guides.get(id), api.steps.list(id)]);
        if (!guide) return set({ status: 'failed' });
        // A read that a save overtook is older than what was typed.
        if (edits !== known) return get().load();
        const stepCount = exportableSteps(steps).filter(({ settings }) => !settings.contentBlock).length;
        stored = normalizeSop(guide.settings.sop);
        const sop = { ...stored, ...changes() };
        // Each new guide has the preview built again.
        if (get().guide && JSON.stringify(sop) === JSON.stringify(get().sop)) return set({ status: 'read' });
        set({ status: 'read', guide, stepCount, sop });
      } catch {
        set({ status: 'failed' });
      }
    },

    editSop(edit) {
      // Before the guide is read, a changed table would lose the rows that are stored.
      if (!get().guide) return;
      edits = [...edits, edit];
      set({ sop: { ...stored, ...changes() } });
      if (waiting) clearTimeout(waiting);
      waiting = setTimeout(get().flush, SAVE_MS);
    },

    flush() {
      if (!waiting || !guideId) return;
      clearTimeout(waiting);
      waiting = null;
      const sent = edits;
      void attempt(async () => {
        const saved = await api.guides.update(guideId, { settings: { sop: changes() } });
        stored = saved.settings.sop;
        edits = edits.filter((edit) => !sent.includes(edit));
      });
    },
  }));
}
