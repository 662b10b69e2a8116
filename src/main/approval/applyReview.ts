import { dateText } from '@shared/dateText';
import { cutText, dateOrNull, type JsonObject, textOr } from '@shared/json';
import type { Guide } from '@shared/records';
import { PlainError } from '../errors';
import type { ApprovalService, DecisionIdentity } from './service';

/** Brings what the service reports of a review into the guide's record. Null when nothing had to change. */
export function applyReview(
  approvals: ApprovalService,
  guide: Guide,
  review: JsonObject,
  dateFormat: string,
): Guide | null {
  const { remote, requestedAt } = guide.settings.approval;
  if (!remote) return null;
  if (review.id !== remote.id || review.guideId !== guide.id || review.fingerprint !== remote.fingerprint) {
    throw new PlainError('The review does not match this guide.');
  }
  if (review.status === 'withdrawn')
    return approvals.save(approvals.withdraw(guide.id), { remote: undefined });

  const follow = (status: string, lastEmailedAt = remote.lastEmailedAt) =>
    status === remote.status && lastEmailedAt === remote.lastEmailedAt
      ? null
      : approvals.save(guide, { remote: { ...remote, status, lastEmailedAt } });

  const isApproval = review.status === 'approved';
  if (!isApproval && review.status !== 'changes-requested') {
    const expired = review.status === 'expired' || Date.parse(textOr(review.expiresAt, '')) <= Date.now();
    return follow(expired ? 'expired' : 'pending', dateOrNull(review.lastEmailedAt) ?? undefined);
  }

  const identity = deciderOf(review);
  // The approval waits until the guide has the reviewed content again.
  if (isApproval && !approvals.isSame(guide, remote.fingerprint)) return follow('approved');

  const note = textOr(review.decisionNote, '');
  const input = {
    revision: textOr(review.revision, ''),
    change: note,
    date: documentDate(identity.at, dateFormat),
    requestDate: requestedAt ? documentDate(requestedAt, dateFormat) : '',
  };
  const decided = isApproval
    ? approvals.approve(guide.id, input, identity)
    : approvals.requestChanges(guide.id, note, identity);
  const lastRemoteId = review.notificationPending === true ? remote.id : undefined;
  return approvals.save(decided, { remote: undefined, lastRemoteId });
}

function deciderOf({ decidedBy, decidedAt, decidedName }: JsonObject): DecisionIdentity {
  const [account, at] = [textOr(decidedBy, ''), dateOrNull(decidedAt)];
  if (!account || !at) throw new PlainError('The review decision is incomplete.');
  const name = cutText(textOr(decidedName, '').trim(), 120);
  return { by: name ? `${name} (${account})` : account, at };
}

/** By the UTC day, so that the document reads the same wherever the decision is applied. */
function documentDate(iso: string, format: string): string {
  const at = new Date(iso);
  return dateText(at.getUTCFullYear(), at.getUTCMonth() + 1, at.getUTCDate(), format);
}
