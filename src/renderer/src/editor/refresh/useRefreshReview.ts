import { useEffect } from 'react';
import { recordReportError } from '@/lib/reportErrors';
import { useApiEvent } from '@/lib/useApiEvent';
import type { EditorDialog } from '../editorDialog';

/** Opens the review when new screenshots of this guide wait for it. `openDialog` must stay the same function. */
export function useRefreshReview(guideId: string, openDialog: (dialog: EditorDialog) => void): void {
  useApiEvent('refresh-ready', (ready) => {
    if (ready.guideId === guideId) openDialog('refresh-review');
  });

  useEffect(() => {
    let shown = true;
    api.refresh.pending(guideId).then(
      (session) => shown && session && openDialog('refresh-review'),
      (error) => recordReportError('Looking for refreshed screenshots', error),
    );
    return () => {
      shown = false;
    };
  }, [guideId, openDialog]);
}
