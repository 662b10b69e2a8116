export type ApprovalStatus = 'none' | 'draft' | 'review' | 'approved';

export const ACTIONS = [
  'requested',
  'approved',
  'changes-requested',
  'withdrawn',
  'reminded',
  'resent',
] as const;
export type ApprovalAction = (typeof ACTIONS)[number];

export interface ApprovalEvent {
  action: ApprovalAction;
  at: string;
  by: string;
  note: string;
  revision: string;
}

/** The e-mailed review in progress. */
export interface RemoteReview {
  id: string;
  fingerprint: string;
  expiresAt: string;
  status: string;
  lastEmailedAt?: string;
  revision: string;
}

export interface Approval {
  status: ApprovalStatus;
  reviewer: string;
  requestedBy: string;
  requestedAt: string | null;
  approvedBy: string;
  approvedAt: string | null;
  revision: string;
  fingerprint: string | null;
  history: ApprovalEvent[];
  remote?: RemoteReview;
  lastRemoteId?: string;
  approvedVersionId?: string;
  approvedContext?: string;
}
