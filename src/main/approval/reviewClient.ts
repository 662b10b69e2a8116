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

type SentReview = Pick<RemoteReview, 'id' | 'expiresAt' | 'account'>;

export type ReviewEmail = { mode: 'reminder' } | { mode: 'resend'; snapshot: ReviewSnapshot };

/** For `catch`: a review that the service no longer knows is gone, which is no failure. */
export function ignoreGone(error: unknown): null {
  if (error instanceof CloudError && (error.status === 404 || error.status === 410)) return null;
  throw error;
}

/** The review endpoints of the online service. */
export class ReviewClient {
  constructor(private readonly transport: Pick<CloudTransport, 'request' | 'account'>) {}

  async create(body: NewReview): Promise<SentReview> {
    const invalid = 'The website returned an invalid approval request.';
    const account = this.transport.account();
    const answer = await this.transport.request(REVIEWS, { method: 'POST', body });
    const expiresAt = dateOrNull(answer.expiresAt);
    if (!expiresAt) throw new CloudError(invalid);
    return { id: checkedId(answer.id, invalid), expiresAt, account };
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

  async delete({ id, expiresAt, account }: SentReview): Promise<void> {
    const connected = this.transport.account();
    const answer = await this.transport.request(pathOf(id), { method: 'DELETE' }).catch(ignoreGone);
    // The service does not know another account's review either, and its reviewer can still decide.
    if (!answer && account !== connected && Date.parse(expiresAt) > Date.now())
      throw new CloudError(
        'The connected Dovra Cloud account doesn’t have this review. Connect the account that emailed it, or wait until it expires.',
      );
  }
}
