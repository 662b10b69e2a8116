import type { ServedApi } from '@shared/api';
import type { Guide, Placeholder } from '@shared/records';
import type { CloudTransport } from '../cloud';
import type { Clock } from '../db/database';
import type { GuideRepo } from '../db/guides';
import type { StepRepo } from '../db/steps';
import type { VersionRepo } from '../db/versions';
import { unbuilt, unbuiltClass } from '../unbuilt';

export interface ApprovalService {
  /** Tells of an approved guide whether it changed since. */
  decorate<G extends Guide>(guide: G): G;
}

interface ApprovalUses {
  guides: GuideRepo;
  steps: StepRepo;
  versions: VersionRepo;
  userName: () => string;
  now: Clock;
  placeholders: () => Placeholder[];
}

export const ApprovalService = unbuiltClass<ApprovalService, [ApprovalUses]>({
  decorate: (guide) => guide,
});

interface EmailApprovalUses {
  approvals: ApprovalService;
  guides: GuideRepo;
  transport: CloudTransport;
  /** The placeholders as JSON text: they are part of what is approved. */
  context: () => string;
  dateFormat: () => string;
  changed: () => void;
}

export function createEmailApprovals(_uses: EmailApprovalUses): ServedApi['approval'] {
  return unbuilt();
}
