/** How a guide and its cloud copy differ; "local" and "cloud" name the side that changed. */
export type SyncState = 'synced' | 'local' | 'cloud' | 'conflict';

export interface SyncedGuide {
  guideId: string;
  cloudId: string;
  title: string;
  state: SyncState;
  /** The cloud revision this guide was last in step with. */
  revision: number;
  cloudRevision: number;
  syncedAt: string;
}

export interface CloudGuideSummary {
  id: string;
  title: string;
  steps: number | null;
  revision: number;
  updatedAt: string;
}

export interface SyncStatus {
  /** A cloud account is connected. */
  ready: boolean;
  auto: boolean;
  running: boolean;
  lastRunAt: string | null;
  lastError: string | null;
  /** The service answered; otherwise nothing is known of the guides. */
  listed: boolean;
  guides: SyncedGuide[];
  cloudOnly: CloudGuideSummary[];
  /** Titles of guides whose cloud copy was removed elsewhere. */
  removed: string[];
  usedBytes: number;
  limitBytes: number | null;
}

export interface SyncResult {
  pushed: number;
  pulled: number;
  conflicts: number;
}

export interface SyncRevision {
  revision: number;
  createdAt: string;
  device: string;
  steps: number | null;
  pictures: number;
  size: number;
  /** This computer's guide is at this revision. */
  here: boolean;
  latest: boolean;
}

/** "both" keeps this computer's copy as a guide of its own and takes the cloud's. */
export type ConflictChoice = 'mine' | 'both' | 'cloud';
