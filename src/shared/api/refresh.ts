import type { RefreshSession } from '../guideme/refresh';
import { operations } from './operations';

/** New screenshots that wait for review. */
export interface RefreshApi {
  pending(guideId: string): Promise<RefreshSession | null>;
  /** Answers how many were applied; the others are thrown away. */
  apply(guideId: string, stepIds: string[]): Promise<number>;
  discard(guideId: string): Promise<void>;
}

export const refreshMethods = operations<RefreshApi>()('pending', 'apply', 'discard');
