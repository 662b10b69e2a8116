import { approvalState } from '@shared/approval/state';
import type { Guide } from '@shared/records';
import { useEffect } from 'react';

export const CHECK_INTERVAL_MS = 30_000;

/** Polls the online service for the guide's e-mailed review while the window is visible. */
export function useReviewChecks(guide: Guide): void {
  const { id } = guide;
  const { remote, lastRemoteId } = guide.settings.approval;
  const reviewId = remote?.id;
  const state = approvalState(guide);
  // A new state starts the schedule over.
  useEffect(() => {
    if (!reviewId && !lastRemoteId) return;
    const check = () => {
      // After a failure the next check tries again.
      if (document.visibilityState === 'visible') api.approval.refresh(id).catch(() => {});
    };
    check();
    const timer = setInterval(check, CHECK_INTERVAL_MS);
    return () => clearInterval(timer);
  }, [id, reviewId, lastRemoteId, state]);
}
