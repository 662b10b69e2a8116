import { approvalState } from '@shared/approval/state';
import type { Guide } from '@shared/records';
import { tooltip } from '@/components/ui/tooltip';
import { approvalShort, CHIP } from './look';
import './approvalChip.css';

/** The approval state in the editor's header, which hides the text in narrow windows. */
export function ApprovalChip({ guide, onOpen }: { guide: Guide; onOpen: () => void }) {
  const state = approvalState(guide);
  const { Icon, tone } = CHIP[state];
  const short = approvalShort(guide);
  return (
    <button
      type="button"
      className="approval-chip"
      data-tone={tone}
      aria-label={`Approval: ${short}`}
      {...tooltip(`Approval and sign-off: ${short}`)}
      onClick={onOpen}
    >
      <Icon aria-hidden="true" size={14} />
      <span>{state === 'none' ? 'Approval' : short}</span>
    </button>
  );
}
