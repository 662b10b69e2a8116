import { isBlur } from '@shared/annotations';
import { suggestedRevision } from '@shared/approval/revision';
import { approvalState } from '@shared/approval/state';
import type { Guide } from '@shared/records';
import { useEffect, useState } from 'react';
import { toast } from '@/components/dialogs';
import { waitForScans } from '@/export/waitForScans';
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

/** Scans change only blurs, also those of reusable steps. */
async function readContent(guideId: string): Promise<{ updatedAt: string | null; content: string }> {
  const [guide, states] = await Promise.all([
    api.guides.get(guideId),
    api.steps.snapshot(guideId, { text: true }),
  ]);
  const steps = states.map(({ annotations, settings: { sharedFrom, ...settings }, ...step }) => ({
    ...step,
    settings,
    marks: annotations.filter((mark) => !isBlur(mark)),
  }));
  return {
    updatedAt: guide?.updatedAt ?? null,
    content: JSON.stringify([guide?.title, guide?.description, guide?.settings, steps]),
  };
}

/** The approval dialog's working state. A reload of the guide leaves the typed fields alone. */
export function useApprovalForm(guide: Guide, onClose: () => void) {
  const { approval, sop } = guide.settings;
  const state = approvalState(guide);
  const lastRequest = approval.history.findLast((event) => event.action === 'requested');
  const [busy, setBusy] = useState(false);
  /** The guide's change time as the person has seen it; null while scans may still add blurs. */
  const [seenAt, setSeenAt] = useState<string | null>(null);
  useEffect(() => {
    const scanned = async () => {
      const opened = await readContent(guide.id);
      await waitForScans(guide.id);
      const now = await readContent(guide.id);
      // What somebody else changed meanwhile, nobody has looked at here.
      setSeenAt((now.content === opened.content ? now : opened).updatedAt);
    };
    void attempt(scanned);
  }, [guide.id]);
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

  /** Closes the dialog when the action succeeds. */
  async function run(success: string, action: (guideId: string) => Promise<Guide>): Promise<void> {
    setBusy(true);
    const saved = await attempt(() => action(guide.id));
    setBusy(false);
    // Whoever is told that the guide changed has seen it by the next try.
    if (fields.mode === 'approve') setSeenAt(guide.updatedAt);
    if (!saved) return;
    toast(success);
    onClose();
  }

  const set = (changes: Partial<Fields>) => setFields((now) => ({ ...now, ...changes }));
  /** The props of a text control bound to this field. */
  const bind = (name: 'reviewer' | 'note' | 'revision' | 'change') => ({
    value: shown[name],
    onChange: ({ target }: { target: { value: string } }) => set({ [name]: target.value }),
  });
  return { ...shown, approval, state, lastRequest, seenAt, busy, run, set, bind };
}

export type ApprovalForm = ReturnType<typeof useApprovalForm>;
