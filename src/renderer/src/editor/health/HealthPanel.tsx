import { checkGuide, type HealthIssue, type HealthReport } from '@shared/health';
import type { Guide } from '@shared/records';
import { Check } from 'lucide-react';
import { useMemo } from 'react';
import { Button } from '@/components/ui/Button';
import { Modal } from '@/components/ui/Modal';
import { useSettings } from '@/stores/settings';
import { editorActions } from '../commands';
import { changeable } from '../linkedSteps';
import { revealStep } from '../revealStep';
import { useEditor } from '../store';
import { IssueRow } from './IssueRow';
import './healthPanel.css';

interface HealthPanelProps {
  guide: Guide;
  onClose: () => void;
  /** `titlesOf` are the steps whose own titles are to be replaced. */
  onWriteSteps: (stepIds: string[], titlesOf: string[]) => void;
  onWriteIntro: () => void;
}

/** What to fix before the guide is shared. Follows the editor, so a fixed issue disappears. */
export function HealthPanel({ guide, onClose, onWriteSteps, onWriteIntro }: HealthPanelProps) {
  const steps = useEditor((state) => state.steps);
  const titles = useSettings((state) => state.settings.capture.autoTitles);
  const report = useMemo(() => checkGuide(guide, steps, titles), [guide, steps, titles]);

  function show(stepId: string): void {
    onClose();
    useEditor.getState().select(stepId);
    revealStep(stepId);
  }

  function fix({ id, fix, stepIds }: HealthIssue): unknown {
    switch (fix) {
      case 'blur':
        // The check looks for every kind, whatever the settings say.
        return editorActions.scan(stepIds, true);
      case 'write-steps': {
        const own = changeable(stepIds);
        return own.length > 0 && onWriteSteps(own, id === 'step-long' ? own : []);
      }
      case 'write-intro':
        return onWriteIntro();
      case 'open':
        return stepIds[0] && show(stepIds[0]);
      case 'title':
        onClose();
        return requestAnimationFrame(focusTitle);
    }
  }

  return (
    <Modal
      title="Guide check"
      width={620}
      onClose={onClose}
      footer={<Button onClick={onClose}>Close</Button>}
    >
      <Summary {...report} />
      {report.issues.length > 0 && (
        <ul aria-label="Issues" className="health-issues">
          {report.issues.map((issue) => (
            <IssueRow key={issue.id} issue={issue} onShow={show} onFix={() => fix(issue)} />
          ))}
        </ul>
      )}
    </Modal>
  );
}

function focusTitle(): void {
  document.querySelector<HTMLElement>('input[aria-label="Guide title"]')?.focus();
}

function Summary({ score, issues }: HealthReport) {
  return (
    <div className="health-summary">
      <span
        role="img"
        aria-label={`Score ${score} out of 100`}
        className="health-score"
        data-tone={score >= 90 ? 'good' : score >= 70 ? 'warning' : 'error'}
      >
        {score}
      </span>
      {issues.length === 0 ? (
        <strong className="health-ready">
          <Check aria-hidden="true" size={18} /> Ready to share. Nothing to fix.
        </strong>
      ) : (
        <div>
          <strong>
            {issues.some(({ severity }) => severity === 'error')
              ? 'Fix the issues in red before sharing.'
              : 'Looks good. A few things could make it better.'}
          </strong>
          <p>Checks titles, empty steps, the introduction, and personal info visible in screenshots.</p>
        </div>
      )}
    </div>
  );
}
