import type { ApprovalComparison } from '@shared/approval/requests';
import type { Guide } from '@shared/records';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { attempt } from '@/lib/actions';
import './approvalComparison.css';

const MOST_OPEN = 5;

/** What changed since the approval, as of the press on its button. */
export function ApprovalComparisonPanel({ guide }: { guide: Guide }) {
  const [result, setResult] = useState<ApprovalComparison>();
  const [busy, setBusy] = useState(false);
  const compare = async () => {
    setBusy(true);
    setResult(await attempt(() => api.approval.comparison(guide.id)));
    setBusy(false);
  };
  return (
    <>
      <Button disabled={busy} onClick={result ? () => setResult(undefined) : compare}>
        {busy ? 'Comparing…' : result ? 'Hide comparison' : 'Compare with approved revision'}
      </Button>
      {result && <Changes {...result} />}
    </>
  );
}

function Changes({ available, revision, note, changes }: ApprovalComparison) {
  return (
    <section aria-label="Changes since approval" className="approval-comparison">
      <h3>Changes since approved revision {revision}</h3>
      {note && <p className="approval-hint">{note}</p>}
      {available && changes.length === 0 && (
        <p className="approval-hint">No content changes since approval.</p>
      )}
      {changes.map(({ label, before, after }, index) => (
        <details key={index} open={changes.length <= MOST_OPEN}>
          <summary>{label}</summary>
          <div className="approval-comparison-panes">
            <Pane title="Approved copy" text={before} />
            <Pane title="Current guide" text={after} />
          </div>
        </details>
      ))}
    </section>
  );
}

function Pane({ title, text }: { title: string; text: string }) {
  return (
    <div>
      <h4>{title}</h4>
      <p>{text || '(empty)'}</p>
    </div>
  );
}
