import type { RemoteReview } from '@shared/approval';
import { APPROVAL_LABELS } from '@shared/approval/state';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { useInterval } from '@/lib/useInterval';
import { emailApproval } from './emailApproval';
import type { ApprovalForm } from './useApprovalForm';
import { useDates } from './useDates';
import { CHECK_INTERVAL_MS } from './useReviewChecks';

const EMAIL_PAUSE_MS = 300_000;

/** Where the e-mailed review stands, and how to chase it. */
export function EmailedReview({ form, remote }: { form: ApprovalForm; remote: RemoteReview }) {
  const { state, approval, lastRequest, busy, run } = form;
  const { day, dayAndTime } = useDates();
  const [clock, setClock] = useState(Date.now);
  useInterval(() => setClock(Date.now()), CHECK_INTERVAL_MS);
  const { lastEmailedAt } = remote;
  const tooSoon = lastEmailedAt !== undefined && clock - Date.parse(lastEmailedAt) < EMAIL_PAUSE_MS;
  const renewal = {
    reviewer: approval.reviewer,
    note: lastRequest?.note ?? '',
    revision: remote.revision || form.revision,
  };
  return (
    <div className="approval-box">
      <p>
        Status:{' '}
        <strong>
          {state === 'changed' ? 'Reviewed copy approved; current guide changed' : APPROVAL_LABELS[state]}
        </strong>
        . The reviewer uses the latest email link. Expires {day(remote.expiresAt)}. Decisions are checked
        automatically while this guide is open.
      </p>
      <Button disabled={busy} onClick={() => run('Review status checked', api.approval.refresh)}>
        Check review status
      </Button>
      {lastEmailedAt && (
        <p className="approval-hint">
          Last email: {dayAndTime(lastEmailedAt)}. Wait five minutes between emails. A new email replaces the
          previous link.
        </p>
      )}
      {state === 'review' && (
        <Button disabled={busy || tooSoon} onClick={() => run('Reminder emailed', api.approval.remind)}>
          Send reminder
        </Button>
      )}
      {state === 'expired' && (
        <Button
          disabled={busy}
          onClick={() => run('Review request renewed', (id) => emailApproval(id, renewal, true))}
        >
          Resend expired request
        </Button>
      )}
    </div>
  );
}
