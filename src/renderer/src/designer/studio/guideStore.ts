import { emptySop, normalizeSop, type SopInfo, without } from '@shared/export/sop';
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
  editSop(changes: Partial<SopInfo>): void;
  /** Sends a save that is still waiting. */
  flush(): void;
  /** Also takes out rows that are left over from undone typing. */
  close(): void;
}

const rowsOf = ({ revisions, signoff }: SopInfo): object[] => [...revisions, ...signoff];

/** The fields of `sop` that differ from those of `other`. */
function difference(sop: SopInfo, other: SopInfo): Partial<SopInfo> {
  const fields = Object.entries(sop) as [keyof SopInfo, unknown][];
  return Object.fromEntries(
    fields.filter(([field, value]) => JSON.stringify(value) !== JSON.stringify(other[field])),
  );
}

/** The studio's guide and its document info. Without `guideId`, the guide changed last, which is only read. */
export function createGuideStore(guideId: string | undefined) {
  let waiting: ReturnType<typeof setTimeout> | null = null;
  /** What the fields held when they were last read or saved. */
  let known = emptySop;
  /** What a save under way was made from. */
  let sent: SopInfo | null = null;
  /** Rows that an approval filled while somebody typed there. Undoing that brings them back beside the signed ones. */
  let filled: object[] = [];

  const store = createStore<GuideState>((set, get) => ({
    status: 'loading',
    guide: null,
    stepCount: 0,
    sop: emptySop,

    async load() {
      const before = known;
      try {
        const id = guideId ?? (await api.guides.list({ sortBy: 'updatedAt', sortDir: 'desc' }))[0]?.id;
        if (!id) return set({ status: 'read' });
        const [guide, steps] = await Promise.all([api.guides.get(id), api.steps.list(id)]);
        if (!guide) return set({ status: 'failed' });
        // A read that a save overtook is older than what was typed.
        if (known !== before) return get().load();
        const stepCount = exportableSteps(steps).filter(({ settings }) => !settings.contentBlock).length;
        const stored = normalizeSop(guide.settings.sop);
        const typedOver = without(rowsOf(known), rowsOf(get().sop));
        if (!sent) filled = [...filled, ...without(typedOver, rowsOf(stored))];
        // What is not saved yet stays as typed until the library has merged it.
        const sop = { ...stored, ...unsaved() };
        known = { ...stored, ...difference(known, get().sop) };
        // Each new guide has the preview built again.
        if (get().guide && JSON.stringify(sop) === JSON.stringify(get().sop)) return set({ status: 'read' });
        set({ status: 'read', guide, stepCount, sop });
      } catch {
        set({ status: 'failed' });
      }
    },

    editSop(changes) {
      // Before the guide is read, a changed table would lose the rows that are stored.
      if (!get().guide) return;
      set({ sop: { ...get().sop, ...changes } });
      saveLater();
    },

    flush() {
      if (!waiting || !guideId) return;
      clearTimeout(waiting);
      waiting = null;
      const { sop } = get();
      const changes = unsaved();
      const knownSop = sent ?? known;
      sent = sop;
      void attempt(async () => {
        try {
          await api.guides.update(guideId, { settings: { sop: changes }, knownSop });
          known = { ...known, ...changes };
        } finally {
          if (sent === sop) sent = null;
        }
      });
    },

    close() {
      const { sop, editSop, flush } = get();
      // Earlier, the person may still be typing there.
      if (without(filled, rowsOf(sop)).length < filled.length)
        editSop({ revisions: without(sop.revisions, filled), signoff: without(sop.signoff, filled) });
      flush();
    },
  }));

  /** A save under way may fail, and what it holds may have been taken back since. */
  function unsaved(): Partial<SopInfo> {
    const { sop } = store.getState();
    return { ...difference(sop, known), ...difference(sop, sent ?? known) };
  }

  /** One save at a time, unless the page goes. */
  function saveLater() {
    if (waiting) clearTimeout(waiting);
    waiting = setTimeout(() => (sent ? saveLater() : store.getState().flush()), SAVE_MS);
  }
  return store;
}
