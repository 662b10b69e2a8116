import { type BlurMark, isBlur } from '@shared/annotations';
import { useEditor } from './store';

/** Blurs that people draw also have a mode. */
const isOf = {
  searched: ({ reason, mode }: BlurMark) => reason === 'manual' && mode === undefined,
  automatic: ({ reason }: BlurMark) => reason !== 'manual',
};

/**
 * Makes a change that only adds blurs, either searched ones or automatic ones, to steps of the open guide. It may take
 * minutes: other changes go on beside it, and undoing it removes these blurs alone.
 */
export async function addBlurs<T>(
  label: string,
  guideId: string,
  ids: readonly string[],
  kind: keyof typeof isOf,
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
        .filter((blur) => !known.has(blur.id) && isOf[kind](blur));
      return added.length > 0 ? { ...state, annotations: [...state.annotations, ...added] } : state;
    });
    const editor = useEditor.getState();
    if (editor.guideId === guideId) editor.record(label, before, after);
  }
}
