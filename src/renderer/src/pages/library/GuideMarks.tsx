import { reviewStatus } from '@shared/approval/review';
import { APPROVAL_LABELS, type ApprovalState, approvalState } from '@shared/approval/state';
import type { GuideSummary } from '@shared/records';
import { keptOffSites } from '@shared/site/keptOffSites';
import {
  BadgeCheck,
  CalendarClock,
  EyeOff,
  FileClock,
  type LucideIcon,
  MessageSquareWarning,
  Tag,
} from 'lucide-react';
import { tooltip } from '@/components/ui/tooltip';
import { formatDate } from '@/lib/format';
import type { LibraryView } from '@/lib/libraryView';
import { useLibrary } from '@/stores/library';
import { useBadgeStore } from '@/stores/syncBadges';
import { SyncBadge } from './SyncBadge';

/** The views that mix guides of different folders. */
const MIXED: LibraryView['kind'][] = ['all', 'favorites', 'review', 'approval'];

/** What tells a guide from others at a glance, below its title. */
export function GuideMarks({ guide, dateFormat }: { guide: GuideSummary; dateFormat: string }) {
  const view = useLibrary((library) => library.view);
  const folders = useLibrary((library) => library.folders);
  const sync = useBadgeStore(({ badges }) => badges[guide.id]);
  const { keepOffSites, sop } = guide.settings;
  const folder = MIXED.includes(view.kind) && folders.find(({ id }) => id === guide.folderId);
  const review = reviewStatus(guide);

  return (
    <div className="guide-marks">
      {folder && (
        <span className="mark">
          in <span>{folder.title}</span>
        </span>
      )}
      {sync && <SyncBadge state={sync} />}
      {keptOffSites(guide, folders) && (
        <Mark
          Icon={EyeOff}
          text="Off websites"
          tip={`Kept off help-center websites${keepOffSites ? '' : ', because its folder is'}`}
        />
      )}
      {review.due && review.dueAt && (
        <Mark
          Icon={CalendarClock}
          tone="attention"
          text="Review due"
          tip={`Review was due ${formatDate(review.dueAt, dateFormat, false)}${sop.owner && ` · Owner: ${sop.owner}`}`}
        />
      )}
      <ApprovalMark guide={guide} />
      {guide.tags.map((tag) => (
        <Mark key={tag} Icon={Tag} text={tag} />
      ))}
    </div>
  );
}

function ApprovalMark({ guide }: { guide: GuideSummary }) {
  const state: ApprovalState = approvalState(guide);
  const { revision, approvedBy, reviewer } = guide.settings.approval;
  const approved = `Revision ${revision}, approved by ${approvedBy}`;
  switch (state) {
    case 'none':
    case 'draft':
      return null;
    case 'approved':
      return <Mark Icon={BadgeCheck} tone="good" text={`Approved ${revision}`} tip={approved} />;
    case 'review':
      return (
        <Mark
          Icon={FileClock}
          tone="progress"
          text="In review"
          tip={`Waiting for approval${reviewer && ` from ${reviewer}`}`}
        />
      );
    default:
      return (
        <Mark
          Icon={MessageSquareWarning}
          tone="attention"
          text={APPROVAL_LABELS[state]}
          tip={state === 'changed' ? approved : undefined}
        />
      );
  }
}

interface MarkProps {
  Icon: LucideIcon;
  text: string;
  tip?: string;
  tone?: 'good' | 'progress' | 'attention';
}

function Mark({ Icon, text, tip, tone }: MarkProps) {
  return (
    <span className="mark" data-tone={tone} {...(tip && tooltip(tip))}>
      <Icon aria-hidden="true" size={12} />
      <span>{text}</span>
    </span>
  );
}
