import { changedSop, emptySop, normalizeSop, type SopInfo } from '@shared/export/sop';
import type { Guide } from '@shared/records';
import { exportableSteps } from '@shared/steptree';
import { createStore } from 'zustand';
import { attempt } from '@/lib/actions';

/** Shorter than the preview's pause, so that a preview reads what was saved. */
const SAVE_MS = 400;

type Field = keyof SopInfo;

export interface GuideState {
  status: 'loading' | 'read' | 'failed';
  /** The guide previewed. Once read, null means an empty library. */
  guide: Guide | null;
  stepCount: number;
  sop: SopInfo;
  /** Reads the guide, also again once somebody else may have changed it. */
  load(): Promise<void>;
  /** Names the field that has the focus. It shows what others write there once the focus has left it. */
  focus(field: Field | null): void;
  editSop(changes: Partial<SopInfo>): void;
  /** Saves now what is not saved yet. */
  flush(): void;
}

/** The fields of `sop` that differ from those of `other`. */
function difference(sop: SopInfo, other: SopInfo): Partial<SopInfo> {
  const fields = Object.entries(sop) as [Field, unknown][];
  return Object.fromEntries(
    fields.filter(([field, value]) => JSON.stringify(value) !== JSON.stringify(other[field])),
  );
}

/** The studio's guide and its document info. Without `guideId`, the guide changed last, which is only read. */
export function createGuideStore(guideId: string | undefined) {
  let waiting: ReturnType<typeof setTimeout> | undefined;
  let focused: Field | null = null;
  /** What was on the page before the person typed. */
  let shown = emptySop;
  /** What others have made of `shown` since. */
  let theirs = emptySop;
  /** What was on the page at the last save. */
  let saved = emptySop;
  /** The same of a save under way. */
  let sent: SopInfo | null = null;

  /** What the library holds once the page is saved as `sop`. */
  const merged = (sop: SopInfo) => changedSop(theirs, difference(sop, shown), shown);

  /** Notes what others wrote into the library since it was saved from `page`. */
  function noteNews(stored: SopInfo, page: SopInfo) {
    const news = difference(stored, merged(page));
    const fields = Object.keys(news) as Field[];
    shown = { ...shown, ...Object.fromEntries(fields.map((field) => [field, page[field]])) };
    theirs = { ...theirs, ...news };
  }

  const store = createStore<GuideState>((set, get) => ({
    status: 'loading',
    guide: null,
    stepCount: 0,
    sop: emptySop,

    async load() {
      const before = saved;
      try {
        const id = guideId ?? (await api.guides.list({ sortBy: 'updatedAt', sortDir: 'desc' }))[0]?.id;
        if (!id) return set({ status: 'read' });
        const [guide, steps] = await Promise.all([api.guides.get(id), api.steps.list(id)]);
        if (!guide) return set({ status: 'failed' });
        // The end of a save reads again.
        if (sent) return;
        if (saved !== before) return get().load();
        const stepCount = exportableSteps(steps).filter(({ settings }) => !settings.contentBlock).length;
        const stored = normalizeSop(guide.settings.sop);
        noteNews(stored, saved);
        const keep = (from: SopInfo, sop = stored) => (focused ? { ...sop, [focused]: from[focused] } : sop);
        const sop = keep(get().sop, merged(get().sop));
        [shown, theirs, saved] = [keep(shown), keep(theirs), keep(saved)];
        // Each new guide has the preview built again.
        if (get().guide && JSON.stringify(sop) === JSON.stringify(get().sop)) return set({ status: 'read' });
        set({ status: 'read', guide, stepCount, sop });
      } catch {
        set({ status: 'failed' });
      }
    },

    focus(field) {
      focused = field;
      if (!field) void get().load();
    },

    editSop(changes) {
      // Before the guide is read, a changed table would lose the rows that are stored.
      if (!get().guide) return;
      set({ sop: { ...get().sop, ...changes } });
      saveLater();
    },

    flush() {
      clearTimeout(waiting);
      const { sop } = get();
      if (!guideId || sop === sent) return;
      const before = sent ?? saved;
      const knownSop = merged(before);
      // A save under way may fail, and what it holds may have been taken back since.
      const changes = { ...difference(merged(sop), merged(saved)), ...difference(merged(sop), knownSop) };
      if (Object.keys(changes).length === 0) return;
      sent = sop;
      void attempt(async () => {
        try {
          // Read just before the save, the guide tells what that is merged with.
          const [guide] = await Promise.all([
            api.guides.get(guideId),
            api.guides.update(guideId, { settings: { sop: changes }, knownSop }),
          ]);
          if (saved !== before) return;
          noteNews(normalizeSop(guide?.settings.sop), before);
          saved = sop;
        } finally {
          if (sent === sop) sent = null;
          void get().load();
        }
      });
    },
  }));

  /** One save at a time, unless the page goes. */
  function saveLater() {
    clearTimeout(waiting);
    waiting = setTimeout(() => (sent ? saveLater() : store.getState().flush()), SAVE_MS);
  }
  return store;
}
