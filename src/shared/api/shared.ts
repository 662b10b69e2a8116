import type { Guide, GuideSummary } from '../records';
import type { SharedUsage } from '../sharedSteps';
import { operations } from './operations';

/** Reusable step sets and their linked copies; `insertId` names one inserted copy. */
export interface SharedApi {
  list(): Promise<GuideSummary[]>;
  create(fromGuideId: string, stepIds: string[], title: string): Promise<Guide>;
  /** Answers the new steps' ids. */
  insert(setId: string, guideId: string, after: string | null): Promise<string[]>;
  usage(setId: string): Promise<SharedUsage[]>;
  /** Makes the copy's steps ordinary ones. */
  unlink(guideId: string, insertId: string): Promise<void>;
  /** Moves the copy's steps to the trash, and answers their ids. */
  remove(guideId: string, insertId: string): Promise<string[]>;
}

export const sharedMethods = operations<SharedApi>()('list', 'create', 'insert', 'usage', 'unlink', 'remove');
