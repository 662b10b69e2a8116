import type { ReplaceOutcome, ReplaceQuery, ReplaceResults, ReplaceScope } from '../replace';
import { operations } from './operations';

export interface ReplaceApi {
  find(query: ReplaceQuery, scope: ReplaceScope, replacement?: string): Promise<ReplaceResults>;
  /** `keys` names the chosen matches. */
  apply(
    query: ReplaceQuery,
    replacement: string,
    scope: ReplaceScope,
    keys: string[],
  ): Promise<ReplaceOutcome>;
  /** Puts the guides back to the versions that were saved before. */
  /** Answers how many guides are as they were. Those that changed since stay. */
  undo(versionIds: string[]): Promise<number>;
}

export const replaceMethods = operations<ReplaceApi>()('find', 'apply', 'undo');
