import type { Guide } from '@shared/records';
import { BadgeCheck, Send, Undo2 } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { Modal } from '@/components/ui/Modal';
import { ApprovalComparisonPanel } from './ApprovalComparisonPanel';
import { ApprovalFooter } from './ApprovalFooter';
import { ApproveForm, ChangesForm, RequestForm } from './ApprovalForms';
import { ApprovalHistory } from './ApprovalHistory';
import { EmailedReview } from './EmailedReview';
import { approvalShort, CHIP } from './look';
import { type ApprovalForm, useApprovalForm } from './useApprovalForm';
import { useDates } from './useDates';
import { useReviewChecks } from './useReviewChecks';
import './approvalChip.css';
import './approvalDialog.css';

export function ApprovalDialog({ guide, onClose }: { guide: Guide; onClose: () => void }) {
  useReviewChecks(guide, true);
  const form = useApprovalForm(guide, onClose);
  const { mode, state, busy, run } = form;
  const { remote, lastRemoteId, approvedAt, history } = form.approval;
  const { Icon, tone } = CHIP[state];
  return (
    <Modal
      title="Approval and sign-off"
      width={560}
      onClose={onClose}
      footer={<ApprovalFooter form={form} onClose={onClose} />}
    >
      <div className="approval">
        <p className="approval-status">
          <span className="approval-chip" data-tone={tone}>
            <Icon aria-hidden="true" size={14} />
            <span>{approvalShort(guide)}</span>
          </span>
          <StatusText form={form} />
        </p>
        {mode === 'request' && <RequestForm form={form} />}
        {remote && ['review', 'expired', 'changed'].includes(state) && (
          <EmailedReview form={form} remote={remote} />
        )}
        {mode === 'approve' && !remote && <ApproveForm form={form} onClose={onClose} />}
        {remote && (
          <Button disabled={busy} onClick={() => run('Review request withdrawn', api.approval.withdraw)}>
            <Undo2 /> Withdraw email request
          </Button>
        )}
        {mode === 'changes' && <ChangesForm form={form} />}
        {!mode && !remote && <Actions form={form} />}
        {lastRemoteId && (
          <p role="status" className="approval-hint">
            Decision recorded. The notification email is pending and will be retried while this guide is open.
          </p>
        )}
        {approvedAt && <ApprovalComparisonPanel guide={guide} />}
        {history.length > 0 && <ApprovalHistory history={history} />}
      </div>
    </Modal>
  );
}

function StatusText({ form }: { form: ApprovalForm }) {
  const { day, onDay } = useDates();
  const { reviewer, requestedAt, revision, approvedBy, approvedAt } = form.approval;
  switch (form.state) {
    case 'review':
      return `Waiting${reviewer && ` for ${reviewer}`} since ${day(requestedAt) || 'recently'}`;
    case 'approved':
    case 'changed':
      // An e-mailed copy can be approved, and outdated, before the guide ever was.
      return approvedBy && `Revision ${revision}, approved by ${approvedBy}${onDay(approvedAt)}`;
    case 'none':
      return 'Approval isn’t used for this guide yet.';
    case 'draft':
      return 'Being worked on.';
    default:
      return null;
  }
}

function Actions({ form: { state, set } }: { form: ApprovalForm }) {
  if (state === 'approved') {
    return (
      <p className="approval-hint">
        Edits to the steps, text or document information show this guide as changed until it’s approved again.
      </p>
    );
  }
  return (
    <div className="approval-buttons">
      {state !== 'review' && (
        <Button onClick={() => set({ mode: 'request' })}>
          <Send /> Send for review…
        </Button>
      )}
      <Button onClick={() => set({ mode: 'approve' })}>
        <BadgeCheck />
        {state === 'review' ? 'Approve…' : state === 'changed' ? 'Approve changes…' : 'Approve now…'}
      </Button>
    </div>
  );
}
