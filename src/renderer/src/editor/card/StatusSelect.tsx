import type { Step, StepStatus } from '@shared/records';
import { editorActions } from '../commands';

const STATUSES: readonly { value: StepStatus; label: string }[] = [
  { value: 'none', label: 'No status' },
  { value: 'todo', label: 'To do' },
  { value: 'in-progress', label: 'In progress' },
  { value: 'done', label: 'Done' },
];

/** Changes this step alone, whatever is selected. */
export function StatusSelect({ step: { id, status } }: { step: Step }) {
  return (
    <select
      aria-label="Status"
      className={`step-status step-status-${status}`}
      value={status}
      onChange={(event) => editorActions.setStatus(event.target.value as StepStatus, [id])}
    >
      {STATUSES.map(({ value, label }) => (
        <option key={value} value={value}>
          {label}
        </option>
      ))}
    </select>
  );
}
