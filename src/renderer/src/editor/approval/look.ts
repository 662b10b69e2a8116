import { APPROVAL_LABELS, type ApprovalState, approvalState } from '@shared/approval/state';
import type { Guide } from '@shared/records';
import {
  BadgeCheck,
  CircleDashed,
  FileClock,
  FilePen,
  type LucideIcon,
  MessageSquareWarning,
  Undo2,
} from 'lucide-react';

type Tone = 'none' | 'neutral' | 'progress' | 'good' | 'attention';

export const CHIP: Record<ApprovalState, { Icon: LucideIcon; tone: Tone }> = {
  none: { Icon: CircleDashed, tone: 'none' },
  draft: { Icon: FilePen, tone: 'neutral' },
  withdrawn: { Icon: Undo2, tone: 'neutral' },
  review: { Icon: FileClock, tone: 'progress' },
  approved: { Icon: BadgeCheck, tone: 'good' },
  expired: { Icon: FileClock, tone: 'attention' },
  'changes-requested': { Icon: MessageSquareWarning, tone: 'attention' },
  changed: { Icon: MessageSquareWarning, tone: 'attention' },
};

export function approvalShort(guide: Guide): string {
  const state = approvalState(guide);
  return state === 'approved'
    ? `Approved ${guide.settings.approval.revision}`.trim()
    : APPROVAL_LABELS[state];
}
