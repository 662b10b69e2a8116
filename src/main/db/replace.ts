import type { ReplaceOutcome, ReplaceQuery, ReplaceResults, ReplaceScope } from '@shared/replace';
import { unbuiltClass } from '../unbuilt';
import type { Db } from './database';
import type { GuideRepo } from './guides';
import type { StepRepo } from './steps';
import type { VersionRepo } from './versions';

export interface TextReplacer {
  find(query: ReplaceQuery, scope: ReplaceScope, replacement?: string): ReplaceResults;
  replace(query: ReplaceQuery, replacement: string, scope: ReplaceScope, keys: string[]): ReplaceOutcome;
}

export const TextReplacer = unbuiltClass<TextReplacer, [Db, GuideRepo, StepRepo, VersionRepo]>();
