import type { DestinationOption, PublishJob, PublishResult, PublishStatus, PublishTarget } from '../publish';
import { operations } from './operations';

export interface PublishApi {
  status(): Promise<PublishStatus>;
  /** Null forgets the secret. */
  setSecret(target: PublishTarget, secret: string | null): Promise<void>;
  /** Answers the account's name. */
  test(target: PublishTarget): Promise<string>;
  destinations(target: PublishTarget, query: string, refresh?: boolean): Promise<DestinationOption[]>;
  /** Answers null when cancelled before the page was changed. */
  publish(job: PublishJob): Promise<PublishResult | null>;
}

export const publishMethods = operations<PublishApi>()(
  'status',
  'setSecret',
  'test',
  'destinations',
  'publish',
);
