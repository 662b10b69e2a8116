import type { ServedApi } from '@shared/api';
import type { EmailReviewRequest } from '@shared/approval/requests';
import type { Guide } from '@shared/records';
import type { CloudTransport } from '../cloud';
import type { GuideRepo } from '../db/guides';
import { PlainError } from '../errors';
import { applyReview } from './applyReview';
import { ignoreGone, ReviewClient, type ReviewEmail } from './reviewClient';
import type { ApprovalService } from './service';

const MAX_SNAPSHOT_BYTES = 3_000_000;
const ADDRESS = /^[^\s@<>"]+@[^\s@<>"]+\.[^\s@<>"]+$/;

interface EmailApprovalUses {
  approvals: ApprovalService;
  guides: GuideRepo;
  transport: CloudTransport;
  /** The placeholders as JSON text: they are part of what is approved. */
  context: () => string;
  dateFormat: () => string;
  changed: () => void;
}

function refuse(message: string): never {
  throw new PlainError(message);
}

/** The approval operations: those taken in the app, and the review that goes out by e-mail. */
export function createEmailApprovals(uses: EmailApprovalUses): ServedApi['approval'] {
  const { approvals, guides, context } = uses;
  const reviews = new ReviewClient(uses.transport);
  /** The guides with an update under way. */
  const busy = new Set<string>();

  async function lock(guideId: string, work: () => Guide | Promise<Guide>): Promise<Guide> {
    if (busy.has(guideId)) refuse('An approval update is already in progress. Try again in a moment.');
    busy.add(guideId);
    try {
      return await work();
    } finally {
      busy.delete(guideId);
    }
  }

  /** Writes in one transaction and announces it. `change` gets the guide as it is after any wait. */
  function write(guideId: string, change: (guide: Guide) => Guide | null): Guide {
    const guide = guides.require(guideId);
    const saved = approvals.atomically(() => change(guide));
    if (saved) uses.changed();
    return saved ?? approvals.decorate(guide);
  }

  function localOnly(guideId: string, action: () => Guide): Guide {
    return write(guideId, ({ settings }) =>
      settings.approval.remote
        ? refuse(
            'This review was emailed. The reviewer must decide on the review page, or you can withdraw the request.',
          )
        : action(),
    );
  }

  function decide(guideId: string, action: () => Guide): Guide {
    if (busy.has(guideId)) refuse('An approval update is already in progress.');
    return localOnly(guideId, action);
  }

  async function requestByEmail(guideId: string, request: EmailReviewRequest): Promise<Guide> {
    const { reviewer, note, revision, snapshot } = request;
    const guide = guides.require(guideId);
    if (guide.updatedAt !== request.expectedUpdatedAt)
      refuse('The guide changed while preparing the review. Send it again.');
    if (!ADDRESS.test(reviewer.trim())) refuse('Enter a valid reviewer email address.');
    if (Buffer.byteLength(JSON.stringify(snapshot)) > MAX_SNAPSHOT_BYTES)
      refuse('The review is too large. Reduce screenshot sizes and try again.');
    if (request.expectedContext !== context())
      refuse('Placeholder values changed while preparing the review. Send it again.');

    const fingerprint = approvals.fingerprint(guide);
    const created = await reviews.create({ guideId, fingerprint, reviewer, note, revision, snapshot });
    try {
      if (!approvals.isSame(guides.require(guideId), fingerprint))
        refuse('The guide changed while sending. The request was withdrawn; send it again.');
      const superseded = guide.settings.approval.remote;
      if (superseded) await reviews.delete(superseded);
      const lastEmailedAt = new Date().toISOString();
      const remote = { ...created, fingerprint, status: 'pending', revision, lastEmailedAt };
      return write(guideId, () => approvals.save(approvals.request(guideId, request), { remote }));
    } catch (error) {
      // Nobody would ever read the decision on a review that is not recorded.
      await reviews.delete(created).catch(() => {});
      throw error;
    }
  }

  /** A reminder, or with `request` a fresh copy. */
  async function emailAgain(guideId: string, request?: EmailReviewRequest): Promise<Guide> {
    const guide = guides.require(guideId);
    const { remote, status } = guide.settings.approval;
    if (!remote || status !== 'review') refuse('There is no pending email request for this guide.');
    if (!approvals.isSame(guide, remote.fingerprint))
      refuse('This guide changed. Withdraw the old request and send the current guide for a new review.');
    if (request && (request.expectedUpdatedAt !== guide.updatedAt || request.expectedContext !== context()))
      refuse('The guide changed while preparing the review. Try again.');

    const email: ReviewEmail = request
      ? { mode: 'resend', snapshot: request.snapshot }
      : { mode: 'reminder' };
    const sent = await reviews.email(remote.id, email);
    return write(guideId, (current) =>
      approvals.record(current, approvals.event(request ? 'resent' : 'reminded'), {
        remote: { ...remote, ...sent, status: 'pending' },
      }),
    );
  }

  async function refresh(guideId: string): Promise<Guide> {
    const { remote, status, lastRemoteId } = guides.require(guideId).settings.approval;
    if (remote && status === 'review') {
      const review = await reviews.read(remote.id);
      return write(guideId, (guide) => applyReview(approvals, guide, review, uses.dateFormat()));
    }
    const decided = lastRemoteId ? await reviews.read(lastRemoteId).catch(ignoreGone) : null;
    const notified = lastRemoteId && decided?.notificationPending !== true;
    return write(guideId, (guide) => (notified ? approvals.save(guide, { lastRemoteId: undefined }) : null));
  }

  async function withdraw(guideId: string): Promise<Guide> {
    const { remote } = guides.require(guideId).settings.approval;
    if (remote) await reviews.delete(remote);
    return write(guideId, () => approvals.save(approvals.withdraw(guideId), { remote: undefined }));
  }

  return {
    request: (id, request) =>
      lock(id, () =>
        'email' in request && request.email === true
          ? requestByEmail(id, request)
          : localOnly(id, () => approvals.request(id, request)),
      ),
    refresh: (id) => lock(id, () => refresh(id)),
    remind: (id) => lock(id, () => emailAgain(id)),
    resend: (id, request) => lock(id, () => emailAgain(id, request)),
    comparison: (id) => approvals.comparison(id),
    seen: (id) => approvals.seen(id),
    approve: (id, input) => decide(id, () => approvals.approve(id, input)),
    requestChanges: (id, note) => decide(id, () => approvals.requestChanges(id, note)),
    withdraw: (id) => lock(id, () => withdraw(id)),
  };
}
