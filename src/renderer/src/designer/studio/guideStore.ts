import { emptySop, normalizeSop, type SopInfo } from '@shared/export/sop';
import type { Guide } from '@shared/records';
import { exportableSteps } from '@shared/steptree';
import { createStore } from 'zustand';
import { attempt } from '@/lib/actions';

/** Shorter than the preview's pause, so that a preview reads what was saved. */
const SAVE_MS = 400;

export interface GuideState {
  status: 'loading' | 'read' | 'failed';
  /** The guide previewed. Once read, null means an empty library. */
  guide: Guide | null;
  stepCount: number;
  sop: SopInfo;
  /** Reads the guide, also again once somebody else may have changed it. */
  load(): Promise<void>;
  setSopPatch(patch: Partial<SopInfo>): void;
  /** Sends a save that is still waiting. */
  flush(): void;
}

/** The studio's guide and its document info. Without `guideId`, the guide changed last, which is only read. */
export function createGuideStore(guideId: string | undefined) {
  let waiting: ReturnType<typeof setTimeout> | null = null;
  /** What was typed and is not known to be saved. */
  let typed: Partial<SopInfo> = {};

  return createStore<GuideState>((set, get) => ({
    status: 'loading',
    guide: null,
    stepCount: 0,
    sop: emptySop,

    async load() {
      const known = typed;
      try {
        const id = guideId ?? (await api.guides.list({ sortBy: 'updatedAt', sortDir: 'desc' }))[0]?.id;
        if (!id) return set({ status: 'read' });
        const [guide, steps] = await Promise.all([api.guides.get(id), api.steps.list(id)]);
        if (!guide) return set({ status: 'failed' });
        // A read that a save overtook is older than what was typed.
        if (typed !== known) return get().load();
        const stepCount = exportableSteps(steps).filter(({ settings }) => !settings.contentBlock).length;
        const sop = { ...normalizeSop(guide.settings.sop), ...typed };
        // Each new guide has the preview built again.
        if (get().guide && JSON.stringify(sop) === JSON.stringify(get().sop)) return set({ status: 'read' });
        set({ status: 'read', guide, stepCount, sop });
      } catch {
        set({ status: 'failed' });
      }
    },

    setSopPatch(patch) {
      // A save carries the whole record: before the guide is read, it would wipe what is stored.
      if (!get().guide) return;
      typed = { ...typed, ...patch };
      set({ sop: { ...get().sop, ...patch } });
      if (waiting) clearTimeout(waiting);
      waiting = setTimeout(get().flush, SAVE_MS);
    },

    flush() {
      if (!waiting || !guideId) return;
      clearTimeout(waiting);
      waiting = null;
      const sent = typed;
      void attempt(async () => {
        await api.guides.update(guideId, { settings: { sop: get().sop } });
        if (typed === sent) typed = {};
      });
    },
  }));
}
