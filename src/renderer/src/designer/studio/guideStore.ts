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
  load(): Promise<void>;
  editSop(changes: Partial<SopInfo>): void;
  /** Saves now what is not saved yet. */
  flush(): void;
}

/**
 * The studio's guide and its document info. It is read once: sync and e-mailed decisions wait while a dialog is open.
 * Without `guideId`, the guide changed last, which is only read.
 */
export function createGuideStore(guideId: string | undefined) {
  let waiting: ReturnType<typeof setTimeout> | undefined;
  const unsaved = new Set<keyof SopInfo>();

  return createStore<GuideState>((set, get) => ({
    status: 'loading',
    guide: null,
    stepCount: 0,
    sop: emptySop,

    async load() {
      try {
        const id = guideId ?? (await api.guides.list({ sortBy: 'updatedAt', sortDir: 'desc' }))[0]?.id;
        if (!id) return set({ status: 'read' });
        const [guide, steps] = await Promise.all([api.guides.get(id), api.steps.list(id)]);
        if (!guide) return set({ status: 'failed' });
        const stepCount = exportableSteps(steps).filter(({ settings }) => !settings.contentBlock).length;
        set({ status: 'read', guide, stepCount, sop: normalizeSop(guide.settings.sop) });
      } catch {
        set({ status: 'failed' });
      }
    },

    editSop(changes) {
      // Before the guide is read, a changed table would lose the rows that are stored.
      if (!get().guide) return;
      set({ sop: { ...get().sop, ...changes } });
      for (const field of Object.keys(changes)) unsaved.add(field as keyof SopInfo);
      clearTimeout(waiting);
      waiting = setTimeout(get().flush, SAVE_MS);
    },

    flush() {
      clearTimeout(waiting);
      if (!guideId || unsaved.size === 0) return;
      const fields = [...unsaved];
      const sop = Object.fromEntries(fields.map((field) => [field, get().sop[field]]));
      unsaved.clear();
      void attempt(async () => {
        try {
          await api.guides.update(guideId, { settings: { sop } });
        } catch (error) {
          // They go out with the next save.
          for (const field of fields) unsaved.add(field);
          throw error;
        }
      });
    },
  }));
}
