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
  undo(versionIds: string[]): Promise<void>;
}

export const replaceMethods = operations<ReplaceApi>()('find', 'apply', 'undo');
