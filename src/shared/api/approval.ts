import type {
  ApprovalComparison,
  ApproveInput,
  EmailReviewRequest,
  LocalReviewRequest,
} from '../approval/requests';
import type { Guide } from '../records';
import { operations } from './operations';

export interface ApprovalApi {
  request(guideId: string, request: LocalReviewRequest | EmailReviewRequest): Promise<Guide>;
  /** Asks the online service how the e-mailed review stands. */
  refresh(guideId: string): Promise<Guide>;
  remind(guideId: string): Promise<Guide>;
  resend(guideId: string, request: EmailReviewRequest): Promise<Guide>;
  comparison(guideId: string): Promise<ApprovalComparison>;
  /** The fingerprint of the guide's content as it is now, for `approve`. Waits for queued scans. */
  seen(guideId: string): Promise<string>;
  approve(guideId: string, input: ApproveInput): Promise<Guide>;
  requestChanges(guideId: string, note: string): Promise<Guide>;
  withdraw(guideId: string): Promise<Guide>;
}

export const approvalMethods = operations<ApprovalApi>()(
  'request',
  'refresh',
  'remind',
  'resend',
  'comparison',
  'seen',
  'approve',
  'requestChanges',
  'withdraw',
);
