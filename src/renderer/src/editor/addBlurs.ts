import { isBlur } from '@shared/annotations';
import { useEditor } from './store';

/**
 * Makes a change that only adds blurs, either drawn ones or automatic ones, to steps of the open guide. It may take
 * minutes: other changes go on beside it, and undoing it removes these blurs alone.
 */
export async function addBlurs<T>(
  label: string,
  guideId: string,
  ids: readonly string[],
  kind: 'drawn' | 'automatic',
  add: () => Promise<T>,
): Promise<T> {
  const before = await api.steps.snapshot(guideId);
  try {
    return await add();
  } finally {
    // Some may have been added before a failure.
    const now = new Map((await api.steps.snapshot(guideId)).map((state) => [state.id, state]));
    const after = before.map((state) => {
      const known = new Set(state.annotations.map(({ id }) => id));
      const added = (ids.includes(state.id) ? (now.get(state.id)?.annotations ?? []) : [])
        .filter(isBlur)
        .filter(({ id, reason }) => !known.has(id) && (reason === 'manual') === (kind === 'drawn'));
      return added.length > 0 ? { ...state, annotations: [...state.annotations, ...added] } : state;
    });
    const editor = useEditor.getState();
    if (editor.guideId === guideId) editor.record(label, before, after);
  }
}
