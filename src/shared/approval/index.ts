import { cutText, dateOrNull, objectOrNull, objectsIn } from '../json';

export type ApprovalStatus = 'none' | 'draft' | 'review' | 'approved';

const ACTIONS = ['requested', 'approved', 'changes-requested', 'withdrawn', 'reminded', 'resent'] as const;
export type ApprovalAction = (typeof ACTIONS)[number];

export interface ApprovalEvent {
  action: ApprovalAction;
  at: string;
  by: string;
  note: string;
  revision: string;
  /** Of what was approved. Other computers with the guide tell by it whether the signatures still hold. */
  fingerprint?: string;
}

/** The e-mailed review in progress. */
export interface RemoteReview {
  id: string;
  fingerprint: string;
  expiresAt: string;
  status: string;
  lastEmailedAt?: string;
  revision: string;
  /** Tells the account that emailed it from others. Earlier versions did not keep it. */
  account?: string;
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

const STATUSES: ApprovalStatus[] = ['none', 'draft', 'review', 'approved'];
const MAX_HISTORY = 200;

export const noApproval: Approval = {
  status: 'none',
  reviewer: '',
  requestedBy: '',
  requestedAt: null,
  approvedBy: '',
  approvedAt: null,
  revision: '',
  fingerprint: null,
  history: [],
};

export const wasApproved = ({ history }: Approval) => history.some((event) => event.action === 'approved');

export function normalizeApproval(value: unknown): Approval {
  const saved = objectOrNull(value) ?? {};
  const approval: Approval = {
    status: STATUSES.find((status) => status === saved.status) ?? 'none',
    reviewer: cutText(saved.reviewer, 254),
    requestedBy: cutText(saved.requestedBy, 120),
    requestedAt: dateOrNull(saved.requestedAt),
    approvedBy: cutText(saved.approvedBy, 400),
    approvedAt: dateOrNull(saved.approvedAt),
    revision: cutText(saved.revision, 40),
    fingerprint: typeof saved.fingerprint === 'string' ? cutText(saved.fingerprint, 128) : null,
    history: normalizeHistory(saved.history),
  };
  const remote = normalizeRemote(saved.remote);
  if (remote) approval.remote = remote;
  if (typeof saved.lastRemoteId === 'string') approval.lastRemoteId = cutText(saved.lastRemoteId, 100);
  if (typeof saved.approvedVersionId === 'string') {
    approval.approvedVersionId = cutText(saved.approvedVersionId, 100);
  }
  if (typeof saved.approvedContext === 'string' && /^[0-9a-f]{64}$/.test(saved.approvedContext)) {
    approval.approvedContext = saved.approvedContext;
  }
  return approval;
}

function normalizeHistory(value: unknown): ApprovalEvent[] {
  return objectsIn(value)
    .flatMap((event) => {
      const action = ACTIONS.find((known) => known === event.action);
      const at = dateOrNull(event.at);
      if (!action || !at) return [];
      const { by, note, revision, fingerprint } = event;
      const told = { by: cutText(by, 400), note: cutText(note, 2000), revision: cutText(revision, 40) };
      return [
        { action, at, ...told, ...(fingerprint !== undefined && { fingerprint: cutText(fingerprint, 128) }) },
      ];
    })
    .slice(-MAX_HISTORY);
}

function normalizeRemote(value: unknown): RemoteReview | null {
  const saved = objectOrNull(value) ?? {};
  const expiresAt = dateOrNull(saved.expiresAt);
  if (typeof saved.id !== 'string' || typeof saved.fingerprint !== 'string' || !expiresAt) return null;
  const remote: RemoteReview = {
    id: cutText(saved.id, 100),
    fingerprint: cutText(saved.fingerprint, 64),
    expiresAt,
    status: cutText(saved.status, 30),
    revision: cutText(saved.revision, 40),
  };
  const lastEmailedAt = dateOrNull(saved.lastEmailedAt);
  if (lastEmailedAt) remote.lastEmailedAt = lastEmailedAt;
  if (typeof saved.account === 'string') remote.account = cutText(saved.account, 64);
  return remote;
}
