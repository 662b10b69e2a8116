import {
  type Annotation,
  type CalloutMark,
  type CropRect,
  type ImageEdits,
  isBlur,
  type TextMark,
} from '@shared/annotations';
import { textBoxHeight } from '@shared/annotations/text';
import { placedByHand } from '@shared/guideme/refitStep';
import { sameRect } from '@shared/rects';
import { fitTexts } from './fitTexts';
import { editsSave } from './saving';
import type { GetState, SetState } from './state';

const MAX_HISTORY = 200;

function withMarks(edits: ImageEdits, marks: readonly Annotation[]): ImageEdits {
  return { ...edits, annotations: [...edits.annotations, ...marks] };
}

/** An automatic blur that the person moves or resizes is theirs from then on. */
function claimBlurs(before: readonly Annotation[], after: Annotation[]): Annotation[] {
  const known = new Map(before.filter(isBlur).map((blur) => [blur.id, blur]));
  const isMoved = (mark: Annotation) => isBlur(mark) && !sameRect(mark, known.get(mark.id) ?? mark);
  // An unchanged list stays the same one.
  return after.some(isMoved) ? after.map((mark) => (isMoved(mark) ? placedByHand(mark) : mark)) : after;
}

/** A gesture is `begin`, any number of previews and `end`; a single action is one `change`. */
export function historyActions(set: SetState, get: GetState) {
  const current = (): ImageEdits => ({ annotations: get().annotations, crop: get().crop });

  function save(edits = current()): void {
    const { stepId, session } = get();
    if (stepId && session) editsSave.schedule(stepId, { ...edits, seen: session.saving(edits.annotations) });
  }

  function commit(before: ImageEdits, after = current()): void {
    const { stepId, past } = get();
    if (!stepId || (after.annotations === before.annotations && after.crop === before.crop)) return;
    set({ past: [...past, before].slice(-MAX_HISTORY), future: [], edited: true });
    save(after);
  }

  /** Appends to the working list and to the base of a gesture under way, so that the marks outlast it. */
  function append(marks: readonly Annotation[]): void {
    const { annotations, base } = get();
    const merged = [...annotations, ...marks];
    // A gesture that changed nothing is told by its base being the working list itself.
    const untouched = base?.annotations === annotations;
    set({
      annotations: merged,
      base: base && (untouched ? { ...base, annotations: merged } : withMarks(base, marks)),
    });
  }

  function preview(annotations: Annotation[], crop: CropRect | null = get().crop): void {
    const before = get().base ?? current();
    set({ annotations: fitTexts(claimBlurs(before.annotations, annotations)), crop });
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

    /** Saves a text as it would be if the typing ended now, so that a crash takes no more than the last words. */
    saveTyping(typed: TextMark | CalloutMark): void {
      const left = typed.text.trim() ? [{ ...typed, height: textBoxHeight(typed) }] : [];
      const { annotations, crop } = current();
      save({ annotations: annotations.flatMap((mark) => (mark.id === typed.id ? left : mark)), crop });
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

    /** Puts marks on top in one change. A search or a scan may end during a gesture, and is no part of it. */
    add(marks: readonly Annotation[]): void {
      if (marks.length === 0) return;
      const before = get().base ?? current();
      append(marks);
      commit(before, get().base ?? current());
    },

    /** Takes in marks that were stored from elsewhere, as if they had always been there. */
    adopt(marks: Annotation[]): void {
      if (marks.length === 0) return;
      const { session, past, future } = get();
      session?.adopt(marks);
      append(marks);
      const into = (edits: ImageEdits) => withMarks(edits, marks);
      set({ past: past.map(into), future: future.map(into) });
    },
  };
}
