import { suggestedRevision } from '@shared/approval/revision';
import { approvalState } from '@shared/approval/state';
import type { Guide } from '@shared/records';
import { useCallback, useEffect, useState } from 'react';
import { toast } from '@/components/dialogs';
import { attempt } from '@/lib/actions';

type ApprovalMode = 'request' | 'approve' | 'changes';

interface Fields {
  mode: ApprovalMode | null;
  reviewer: string;
  note: string;
  email: boolean;
  revision: string;
  /** Null until the person types: then it is what is offered for the revision. */
  change: string | null;
}

/** The approval dialog's working state. A reload of the guide leaves the typed fields alone. */
export function useApprovalForm(guide: Guide, onClose: () => void) {
  const { approval, sop } = guide.settings;
  const state = approvalState(guide);
  const lastRequest = approval.history.findLast((event) => event.action === 'requested');
  const [busy, setBusy] = useState(false);
  /** The fingerprint of what the person has seen; null while scans may still add blurs. */
  const [seen, setSeen] = useState<string | null>(null);
  const look = useCallback(() => attempt(async () => setSeen(await api.approval.seen(guide.id))), [guide.id]);
  useEffect(() => void look(), [look]);
  const [fields, setFields] = useState<Fields>({
    // An e-mailed review is decided by its reviewer, and may be while the dialog is open.
    mode: state === 'review' && !approval.remote ? 'approve' : null,
    reviewer: approval.reviewer,
    note: '',
    email: true,
    revision: suggestedRevision(approval, sop),
    change: null,
  });
  const typed = sop.revisions.find((row) => row.revision.trim() === fields.revision.trim())?.change;
  // One line, as its field holds it: that would join the words around a line break.
  const offered = state === 'review' ? (typed || (lastRequest?.note ?? '')).replace(/\s+/g, ' ') : '';
  const shown = { ...fields, change: fields.change ?? offered };

  const set = (changes: Partial<Fields>) => setFields((now) => ({ ...now, ...changes }));

  /** Closes the dialog when the action succeeds. */
  async function run(success: string, action: (guideId: string) => Promise<Guide>): Promise<void> {
    setBusy(true);
    const saved = await attempt(() => action(guide.id));
    if (!saved && fields.mode === 'approve') {
      // Whoever is told that the guide changed has seen it by the next try, but not by the rest of a double click.
      await look();
      set({ mode: null });
    }
    setBusy(false);
    if (!saved) return;
    toast(success);
    onClose();
  }

  /** The props of a text control bound to this field. */
  const bind = (name: 'reviewer' | 'note' | 'revision' | 'change') => ({
    value: shown[name],
    onChange: ({ target }: { target: { value: string } }) => set({ [name]: target.value }),
  });
  return { ...shown, approval, state, lastRequest, seen, busy, run, set, bind };
}

export type ApprovalForm = ReturnType<typeof useApprovalForm>;
