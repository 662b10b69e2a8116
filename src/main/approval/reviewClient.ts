import type { RemoteReview } from '@shared/approval';
import type { EmailReviewRequest, ReviewSnapshot } from '@shared/approval/requests';
import { dateOrNull, type JsonObject } from '@shared/json';
import type { CloudTransport } from '../cloud';
import { CloudError } from '../cloud/cloudError';
import { checkedId, pathId } from '../cloud/ids';

const REVIEWS = '/api/v1/reviews';
const pathOf = (id: string) => `${REVIEWS}/${encodeURIComponent(pathId(id))}`;

type NewReview = Pick<EmailReviewRequest, 'reviewer' | 'note' | 'revision' | 'snapshot'> & {
  guideId: string;
  fingerprint: string;
};

export type ReviewEmail = { mode: 'reminder' } | { mode: 'resend'; snapshot: ReviewSnapshot };

/** For `catch`: a review that the service no longer knows is gone, which is no failure. */
export function ignoreGone(error: unknown): null {
  if (error instanceof CloudError && (error.status === 404 || error.status === 410)) return null;
  throw error;
}

/** The review endpoints of the online service. */
export class ReviewClient {
  constructor(private readonly transport: Pick<CloudTransport, 'request'>) {}

  async create(body: NewReview): Promise<Pick<RemoteReview, 'id' | 'expiresAt'>> {
    const invalid = 'The website returned an invalid approval request.';
    const answer = await this.transport.request(REVIEWS, { method: 'POST', body });
    const expiresAt = dateOrNull(answer.expiresAt);
    if (!expiresAt) throw new CloudError(invalid);
    return { id: checkedId(answer.id, invalid), expiresAt };
  }

  async email(id: string, body: ReviewEmail): Promise<Pick<RemoteReview, 'expiresAt' | 'lastEmailedAt'>> {
    const answer = await this.transport.request(`${pathOf(id)}/email`, { method: 'POST', body });
    const expiresAt = dateOrNull(answer.expiresAt);
    if (answer.id !== id || !expiresAt)
      throw new CloudError('The website returned an invalid review response.');
    return { expiresAt, lastEmailedAt: dateOrNull(answer.lastEmailedAt) ?? undefined };
  }

  read(id: string): Promise<JsonObject> {
    return this.transport.request(pathOf(id));
  }

  async delete(id: string): Promise<void> {
    await this.transport.request(pathOf(id), { method: 'DELETE' }).catch(ignoreGone);
  }
}
