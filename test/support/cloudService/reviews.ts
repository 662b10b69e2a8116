import { randomUUID } from 'node:crypto';
import type { ReviewSnapshot } from '@shared/approval/requests';
import type { CloudStandIn } from '.';
import { demand, demandFields, refuse } from './rules';

/** A test plays the reviewer by assigning the decision's members. */
export interface StoredReview {
  id: string;
  status: string;
  snapshot: ReviewSnapshot;
  [member: string]: unknown;
}

const LIFETIME_MS = 7 * 24 * 3_600_000;

const freshLink = () => ({
  status: 'pending',
  lastEmailedAt: new Date().toISOString(),
  expiresAt: new Date(Date.now() + LIFETIME_MS).toISOString(),
});

/** Reviews that go out by e-mail. */
export function serveReviews(service: CloudStandIn): void {
  const { reviews } = service;
  const find = (id = '') => reviews.get(id) ?? refuse(404, 'not_found', 'There is no such review.');
  const record = ({ snapshot: _, ...review }: StoredReview) => review;

  service.api('POST /reviews', ({ json }) => {
    demandFields(json, {
      guideId: 'string',
      fingerprint: 'string',
      reviewer: 'string',
      note: 'string',
      revision: 'string',
      snapshot: 'object',
    });
    demandFields(json.snapshot, { title: 'string', intro: 'string', steps: 'list' });
    const review = { ...json, id: randomUUID(), ...freshLink() };
    reviews.set(review.id, review);
    return record(review);
  });

  service.api('POST /reviews/:id/email', ({ params, json }) => {
    demandFields(json, { mode: 'string', snapshot: 'object?' });
    demand(json.mode === (json.snapshot ? 'resend' : 'reminder'), 'mode');
    const review = find(params.id);
    return record(Object.assign(review, freshLink(), { snapshot: json.snapshot ?? review.snapshot }));
  });

  service.api('GET /reviews/:id', ({ params }) => record(find(params.id)));

  service.api('DELETE /reviews/:id', ({ params }) => {
    reviews.delete(find(params.id).id);
    return {};
  });
}
