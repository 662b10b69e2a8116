import type { Annotation, CropRect, ImageEdits } from '@shared/annotations';
import { editsSave } from './saving';
import type { GetState, SetState } from './state';

const MAX_HISTORY = 200;

/** A gesture is `begin`, any number of previews and `end`; a single action is one `change`. */
export function historyActions(set: SetState, get: GetState) {
  const current = (): ImageEdits => ({ annotations: get().annotations, crop: get().crop });

  function save(): void {
    const { stepId, session, annotations } = get();
    if (stepId && session) editsSave.schedule(stepId, { ...current(), seen: session.saving(annotations) });
  }

  function commit(before: ImageEdits): void {
    const { stepId, annotations, crop, past } = get();
    if (!stepId || (annotations === before.annotations && crop === before.crop)) return;
    set({ past: [...past, before].slice(-MAX_HISTORY), future: [], edited: true });
    save();
  }

  function preview(annotations: Annotation[], crop: CropRect | null = get().crop): void {
    set({ annotations, crop });
  }

  function change(annotations: Annotation[], crop?: CropRect | null): void {
    const before = current();
    preview(annotations, crop);
    commit(before);
  }

  return {
    preview,
    change,

    begin: () => set({ base: current() }),

    /** Previews the list with these marks in place of those with the same ids. */
    previewMarks(...marks: Annotation[]): void {
      const byId = new Map(marks.map((mark) => [mark.id, mark]));
      preview(get().annotations.map((mark) => byId.get(mark.id) ?? mark));
    },

    /** Ends a gesture that left nothing behind: it is no step to undo. */
    cancel(): void {
      set({ ...get().base, base: null });
    },

    end(): void {
      const { base } = get();
      set({ base: null });
      if (base) commit(base);
    },

    updateSelected(update: (mark: Annotation) => Annotation): void {
      const { annotations, selected } = get();
      if (!annotations.some(({ id }) => selected.includes(id))) return;
      change(annotations.map((mark) => (selected.includes(mark.id) ? update(mark) : mark)));
    },

    deleteSelected(): void {
      const { annotations, selected } = get();
      const kept = annotations.filter(({ id }) => !selected.includes(id));
      if (kept.length < annotations.length) change(kept);
      set({ selected: [], editingText: null });
    },

    undo(): void {
      const { past, future, selected } = get();
      const entry = past.at(-1);
      if (!entry) return;
      set({
        ...entry,
        past: past.slice(0, -1),
        future: [...future, current()],
        selected: selected.filter((id) => entry.annotations.some((mark) => mark.id === id)),
        editingText: null,
      });
      save();
    },

    redo(): void {
      const { past, future } = get();
      const entry = future.at(-1);
      if (!entry) return;
      set({ ...entry, past: [...past, current()], future: future.slice(0, -1), editingText: null });
      save();
    },

    /** Takes in marks that were stored from elsewhere, as if they had always been there. */
    adopt(marks: Annotation[]): void {
      if (marks.length === 0) return;
      const { session, annotations, base, past, future } = get();
      session?.adopt(marks);
      const merged = [...annotations, ...marks];
      // A gesture that changed nothing is told by its base being the working list itself.
      const into = (edits: ImageEdits) => ({
        ...edits,
        annotations: edits.annotations === annotations ? merged : [...edits.annotations, ...marks],
      });
      set({ annotations: merged, base: base && into(base), past: past.map(into), future: future.map(into) });
    },
  };
}
