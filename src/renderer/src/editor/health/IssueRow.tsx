import type { HealthIssue } from '@shared/health';
import { CircleX, Lightbulb, ShieldAlert, TriangleAlert } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { useEditor } from '../store';

const MOST_STEPS = 12;
const ICONS = { error: CircleX, warning: TriangleAlert, tip: Lightbulb };
const ABOUT_PRIVACY = ['step-sensitive', 'step-typed-sensitive'];

const FIX_LABELS: Record<HealthIssue['fix'], string> = {
  blur: 'Find and blur',
  'write-steps': 'Write with AI',
  'write-intro': 'Write with AI',
  title: 'Add a title',
  open: 'Show',
};

interface IssueRowProps {
  issue: HealthIssue;
  onShow: (stepId: string) => void;
  onFix: () => void;
}

export function IssueRow({ issue, onShow, onFix }: IssueRowProps) {
  const { id, severity, title, detail, stepIds, fix } = issue;
  const flat = useEditor((state) => state.flat);
  const busy = useEditor((state) => state.busy);
  const Icon = ABOUT_PRIVACY.includes(id) ? ShieldAlert : ICONS[severity];
  return (
    <li className="health-issue">
      <span className="health-icon" data-tone={severity}>
        <Icon aria-hidden="true" size={16} />
      </span>
      <div>
        <strong>{title}</strong>
        <p>{detail}</p>
        {stepIds.length > 0 && (
          <div className="health-steps">
            {stepIds.slice(0, MOST_STEPS).map((stepId) => (
              <Button key={stepId} onClick={() => onShow(stepId)}>
                Step {flat.find((item) => item.id === stepId)?.number || '•'}
              </Button>
            ))}
            {stepIds.length > MOST_STEPS && <span>+{stepIds.length - MOST_STEPS} more</span>}
          </div>
        )}
      </div>
      <Button disabled={busy && fix === 'blur'} onClick={onFix}>
        {FIX_LABELS[fix]}
      </Button>
    </li>
  );
}
