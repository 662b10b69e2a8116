import type { ApprovalAction, ApprovalEvent } from '@shared/approval';
import { useDates } from './useDates';

const ACTION_TEXT: Record<ApprovalAction, string> = {
  requested: 'sent it for review',
  approved: 'approved',
  'changes-requested': 'asked for changes',
  withdrawn: 'took it out of review',
  reminded: 'sent a reminder',
  resent: 'renewed the review request',
};

export function ApprovalHistory({ history }: { history: readonly ApprovalEvent[] }) {
  const { dayAndTime } = useDates();
  return (
    <section className="approval-history">
      <h3>History</h3>
      <ol aria-label="Approval history">
        {history.toReversed().map(({ action, at, by, note, revision }) => (
          <li key={`${at} ${action}`}>
            <time>{dayAndTime(at)}</time> · <strong>{by}</strong> {ACTION_TEXT[action]}
            {revision && ` revision ${revision}`}
            {note && <p>“{note}”</p>}
          </li>
        ))}
      </ol>
    </section>
  );
}
