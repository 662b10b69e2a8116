import { approvalState } from '@shared/approval/state';
import type { Guide } from '@shared/records';
import { useEffect } from 'react';
import { isDialogOpen } from '@/components/ui/dialogStack';

export const CHECK_INTERVAL_MS = 30_000;

/**
 * Polls the online service for the guide's e-mailed review while the window is visible. Nothing is decided under an open
 * dialog, but for the approval's own, which polls itself.
 */
export function useReviewChecks(guide: Guide, inDialog = false): void {
  const { id } = guide;
  const { remote, lastRemoteId } = guide.settings.approval;
  const reviewId = remote?.id;
  const state = approvalState(guide);
  // A new state starts the schedule over.
  useEffect(() => {
    if (!reviewId && !lastRemoteId) return;
    const check = () => {
      // After a failure the next check tries again.
      if (document.visibilityState === 'visible' && (inDialog || !isDialogOpen()))
        api.approval.refresh(id).catch(() => {});
    };
    check();
    const timer = setInterval(check, CHECK_INTERVAL_MS);
    return () => clearInterval(timer);
  }, [id, reviewId, lastRemoteId, state, inDialog]);
}
