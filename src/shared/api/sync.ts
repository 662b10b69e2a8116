import type { ConflictChoice, SyncResult, SyncRevision, SyncState, SyncStatus } from '../cloud/sync';
import { operations } from './operations';

export interface SyncApi {
  status(): Promise<SyncStatus>;
  run(): Promise<SyncResult>;
  /** Keeps these guides in the cloud from now on. */
  keep(guideIds: string[]): Promise<SyncResult>;
  stop(guideId: string, removeFromCloud: boolean): Promise<void>;
  /** Takes a guide that is only in the cloud; answers the new guide's id. */
  download(cloudId: string): Promise<string>;
  discard(cloudId: string): Promise<void>;
  resolve(guideId: string, choice: ConflictChoice): Promise<void>;
  history(guideId: string): Promise<SyncRevision[]>;
  restore(guideId: string, revision: number): Promise<void>;
  /** The state of every synced guide, by guide id. */
  badges(): Promise<Record<string, SyncState>>;
  /** Names the guide for which the page holds unsaved input, or none. No pass replaces that guide. */
  hold(guideId: string | null): Promise<void>;
}

export const syncMethods = operations<SyncApi>()(
  'status',
  'run',
  'keep',
  'stop',
  'download',
  'discard',
  'resolve',
  'history',
  'restore',
  'badges',
  'hold',
);
