import { useRef } from 'react';
import { useApiEvent } from '@/lib/useApiEvent';
import { revealStep } from './revealStep';
import { stepById, useEditor } from './store';

/** After a capture into the open guide, the document goes on with the first step that it brought. */
export function useShowCaptured(): void {
  const first = useRef<string | null>(null);

  useApiEvent('capture-state', ({ count, lastStep }) => {
    if (count === 0) first.current = null;
    else first.current ??= lastStep?.id ?? null;
  });

  useApiEvent('capture-finished', async () => {
    const id = first.current;
    const { reload, select } = useEditor.getState();
    await reload().catch(() => {});
    // A guide that was empty before shows from its beginning.
    if (!id || !stepById(id) || useEditor.getState().flat[0]?.id === id) return;
    select(id);
    revealStep(id);
  });
}
