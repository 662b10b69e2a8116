import type { Approval } from '@shared/approval';
import { APPROVAL_LABELS, type ApprovalState, approvalState } from '@shared/approval/state';
import type { Guide } from '@shared/records';
import { FileClock, MessageSquareWarning } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { useDates } from './useDates';
import { useReviewChecks } from './useReviewChecks';
import '../document/guideBanner.css';

/** Shown while the guide waits for approval or needs attention. Also keeps an e-mailed review up to date. */
export function ApprovalBanner({ guide, onOpen }: { guide: Guide; onOpen: () => void }) {
  useReviewChecks(guide);
  const state = approvalState(guide);
  const texts = bannerTexts(state, guide.settings.approval, useDates().onDay);
  if (!texts) return null;
  const waiting = state === 'review';
  const Icon = waiting ? FileClock : MessageSquareWarning;
  return (
    <div
      role="status"
      aria-label={waiting ? 'Waiting for approval' : APPROVAL_LABELS[state]}
      className={`guide-banner ${waiting ? 'guide-banner-waiting' : 'guide-banner-review'}`}
    >
      <Icon aria-hidden="true" size={18} />
      <div>
        <strong>{texts.heading}</strong>
        <p>{texts.detail}</p>
      </div>
      <Button onClick={onOpen}>{texts.action}</Button>
    </div>
  );
}

function bannerTexts(state: ApprovalState, approval: Approval, onDay: (iso: string | null) => string) {
  const { reviewer, requestedBy, requestedAt, revision, approvedBy, approvedAt, remote } = approval;
  const last = approval.history.at(-1);
  const attention = (detail: string) => ({
    heading: APPROVAL_LABELS[state],
    detail,
    action: 'Review details',
  });
  switch (state) {
    case 'review': {
      const note = last?.action === 'requested' && last.note;
      return {
        heading: `Waiting for approval${reviewer && ` from ${reviewer}`}.`,
        detail: `Sent by ${requestedBy}${onDay(requestedAt)}${note ? `: “${note}”` : '.'}`,
        action: 'Review',
      };
    }
    case 'expired':
      return attention('Renew the request to give the reviewer a new link.');
    case 'changes-requested':
      return attention(last?.note || 'The reviewer asked for changes.');
    case 'withdrawn':
      return attention('The review request was withdrawn.');
    case 'changed':
      return remote?.status === 'approved'
        ? {
            heading: 'The reviewed copy was approved, but this guide has changed.',
            detail: 'Withdraw the old request, then send the edited guide for review.',
            action: 'Approve changes…',
          }
        : {
            heading: `Changed since revision ${revision} was approved.`,
            detail: `Approved by ${approvedBy}${onDay(approvedAt)}. Send it for review or approve the changes as a new revision.`,
            action: 'Approve changes…',
          };
    default:
      return null;
  }
}
