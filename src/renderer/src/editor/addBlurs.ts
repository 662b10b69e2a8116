import { type BlurMark, isBlur } from '@shared/annotations';
import { useEditor } from './store';
import { whole } from './undoEntry';

const SEARCH_LENGTH = 8;

export interface Adding {
  search: string;
  isAdded(blur: BlurMark): boolean;
  /** The ids of the blurs that the image editor takes over, and undoes itself. */
  taken: Set<string>;
}

/**
 * Makes a change that only adds blurs to steps of the open guide, either automatic ones or those of a search, whose ids begin
 * with what `add` gets. It may take minutes: other changes go on beside it and are undone before it, and undoing it removes
 * these blurs alone.
 */
export async function addBlurs<T>(
  label: string,
  guideId: string,
  ids: readonly string[],
  kind: 'searched' | 'automatic',
  add: (adding: Adding) => Promise<T>,
): Promise<T> {
  const search = crypto.randomUUID().slice(0, SEARCH_LENGTH);
  const isAdded = ({ id, reason }: BlurMark) =>
    kind === 'searched' ? id.startsWith(search) : reason !== 'manual';
  const taken = new Set<string>();
  const earlier = whole(useEditor.getState().undoStack);
  // The core answers it before it begins, and an export that follows waits for the change.
  const asked = api.steps.snapshot(guideId);
  try {
    return await add({ search, isAdded, taken });
  } finally {
    const before = await asked;
    // Some may have been added before a failure.
    const now = new Map((await api.steps.snapshot(guideId)).map((state) => [state.id, state]));
    const after = before.map((state) => {
      const known = new Set(state.annotations.map(({ id }) => id));
      // Linked steps follow their set, where these can be undone.
      const isOwn = ids.includes(state.id) && !state.settings.sharedFrom;
      const added = (isOwn ? (now.get(state.id)?.annotations ?? []) : [])
        .filter(isBlur)
        .filter((blur) => !known.has(blur.id) && !taken.has(blur.id) && isAdded(blur));
      return added.length > 0 ? { ...state, annotations: [...state.annotations, ...added] } : state;
    });
    const editor = useEditor.getState();
    if (editor.guideId === guideId) editor.record(label, before, after, earlier);
  }
}
