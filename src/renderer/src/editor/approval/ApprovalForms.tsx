import { wasApproved } from '@shared/approval';
import { MessageSquareWarning, Undo2 } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { Checkbox } from '@/components/ui/Checkbox';
import { TextArea } from '@/components/ui/TextArea';
import { TextField } from '@/components/ui/TextField';
import { LinkButton } from '@/components/ui/TextLink';
import { goTo, routes } from '@/lib/routes';
import { useSettings } from '@/stores/settings';
import type { ApprovalForm } from './useApprovalForm';
import { useDates } from './useDates';

export function RequestForm({ form: { email, set, bind } }: { form: ApprovalForm }) {
  return (
    <>
      <Checkbox checked={email} onChange={(on) => set({ email: on })}>
        Email the reviewer
      </Checkbox>
      <TextField
        autoFocus
        label={email ? 'Reviewer email' : 'Who should approve it'}
        type={email ? 'email' : 'text'}
        placeholder={email ? 'reviewer@example.com' : 'e.g. Dana Lee (optional)'}
        {...bind('reviewer')}
      />
      {email && (
        <TextField
          label="Revision to review"
          hint="A private copy of this guide, including screenshots with blurs and redactions applied, is uploaded to Dovra Cloud. The reviewer signs in with this email to approve or request changes. The link expires in 7 days. Requires a Dovra Cloud connection."
          {...bind('revision')}
        />
      )}
      <TextArea
        label="Note"
        rows={3}
        placeholder="What changed or what to look at (optional)"
        {...bind('note')}
      />
    </>
  );
}

export function ApproveForm({ form, onClose }: { form: ApprovalForm; onClose: () => void }) {
  const { approval, state, lastRequest, busy, set, bind, run } = form;
  const userName = useSettings(({ settings }) => settings.general.userName.trim());
  const today = useDates().day(new Date().toISOString());
  const changeName = () => {
    onClose();
    goTo(routes.settings('general'));
  };
  return (
    <>
      {state === 'review' && lastRequest?.note && (
        <blockquote className="approval-quote">
          {lastRequest.by}: “{lastRequest.note}”
        </blockquote>
      )}
      <div className="approval-fields">
        <TextField label="Revision" {...bind('revision')} />
        <TextField
          label="What changed"
          placeholder={wasApproved(approval) ? 'e.g. New sign-in page' : 'Initial release'}
          {...bind('change')}
        />
      </div>
      <p className="approval-hint">
        Approving as <strong>{userName || 'your Windows user name'}</strong> on {today}. The revision,
        effective date, revision history and Approval table of this guide’s document are filled in, and a
        version is saved. <LinkButton onClick={changeName}>Change your name</LinkButton>
      </p>
      {state === 'review' && (
        <div className="approval-buttons">
          <Button variant="ghost" onClick={() => set({ mode: 'changes' })}>
            <MessageSquareWarning /> Ask for changes instead
          </Button>
          <Button
            variant="ghost"
            disabled={busy}
            onClick={() => run('Taken out of review', api.approval.withdraw)}
          >
            <Undo2 /> Take out of review
          </Button>
        </div>
      )}
    </>
  );
}

export function ChangesForm({ form }: { form: ApprovalForm }) {
  return (
    <TextArea
      autoFocus
      label="What needs to change"
      rows={3}
      placeholder="e.g. Step 4 shows the old menu"
      {...form.bind('note')}
    />
  );
}
