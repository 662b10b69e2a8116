import type { Guide } from '../records';
import type { ApprovalStatus } from '.';

/** Where a guide's approval stands, as the person sees it. */
export type ApprovalState = ApprovalStatus | 'expired' | 'withdrawn' | 'changes-requested' | 'changed';

export const APPROVAL_LABELS: Record<ApprovalState, string> = {
  none: 'No approval',
  draft: 'Draft',
  review: 'Pending approval',
  expired: 'Expired',
  withdrawn: 'Withdrawn',
  'changes-requested': 'Changes requested',
  approved: 'Approved',
  changed: 'Changed since approval',
};

type ApprovedGuide = Pick<Guide, 'approvalChanged'> & { settings: Pick<Guide['settings'], 'approval'> };

export function approvalState(guide: ApprovedGuide, now = Date.now()): ApprovalState {
  const { status, remote, history } = guide.settings.approval;
  const lastAction = history.at(-1)?.action;
  if (status === 'review' && remote) {
    // The reviewer approved a copy that the guide no longer matches.
    if (remote.status === 'approved') return 'changed';
    if (remote.status === 'expired' || Date.parse(remote.expiresAt) <= now) return 'expired';
  }
  if ((status === 'draft' || status === 'none') && lastAction === 'withdrawn') return 'withdrawn';
  if (status === 'draft' && lastAction === 'changes-requested') return 'changes-requested';
  if (status === 'approved' && guide.approvalChanged) return 'changed';
  return status;
}
