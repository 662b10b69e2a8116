import type { Guide } from '@shared/records';
import { Button } from '@/components/ui/Button';
import { Spinner } from '@/components/ui/Spinner';
import { emailApproval } from './emailApproval';
import type { ApprovalForm } from './useApprovalForm';
import { useDates } from './useDates';

interface Submission {
  label: string;
  blocked?: boolean;
  success: string;
  action: (guideId: string) => Promise<Guide>;
}

export function ApprovalFooter({ form, onClose }: { form: ApprovalForm; onClose: () => void }) {
  const { day } = useDates();
  const { mode, state, approval, busy, set, run } = form;
  if (!mode || (approval.remote && state === 'review')) {
    return (
      <Button variant="primary" onClick={onClose}>
        Done
      </Button>
    );
  }
  const { label, blocked, success, action } = submission(form, day);
  return (
    <>
      {state === 'review' && mode === 'approve' ? (
        <Button onClick={onClose}>Close</Button>
      ) : (
        <Button onClick={() => set({ mode: null })}>Back</Button>
      )}
      <Button variant="primary" disabled={busy || blocked} onClick={() => run(success, action)}>
        {busy && <Spinner />}
        {label}
      </Button>
    </>
  );
}

function submission(form: ApprovalForm, day: (iso: string | null) => string): Submission {
  const { mode, state, approval, reviewer, note, revision, change } = form;
  const trimmed = revision.trim();
  if (mode === 'approve') {
    const requestDate = state === 'review' ? day(approval.requestedAt) : '';
    return {
      label: `Approve revision ${trimmed}`,
      blocked: !trimmed || approval.remote !== undefined || form.seen === null,
      success: `Approved as revision ${trimmed}`,
      action: (id) =>
        api.approval.approve(id, {
          revision,
          change,
          date: day(new Date().toISOString()),
          requestDate,
          seen: form.seen ?? undefined,
        }),
    };
  }
  if (mode === 'changes') {
    return {
      label: 'Ask for changes',
      success: 'Changes requested',
      action: (id) => api.approval.requestChanges(id, note),
    };
  }
  if (form.email) {
    return {
      label: 'Email review request',
      blocked: !trimmed || !reviewer.trim(),
      success: 'Approval email sent',
      action: (id) => emailApproval(id, { reviewer, note, revision }),
    };
  }
  return {
    label: 'Mark for local review',
    success: 'Marked for local review',
    action: (id) => api.approval.request(id, { reviewer, note }),
  };
}
