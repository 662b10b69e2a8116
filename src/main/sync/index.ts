import type { ServedApi } from '@shared/api';
import type { CloudTransport } from '../cloud';
import type { Db } from '../db/database';
import type { VersionRepo } from '../db/versions';
import type { GuideFiles } from '../library/files';
import { unbuilt } from '../unbuilt';

interface SyncUses {
  db: Db;
  files: GuideFiles;
  versions: VersionRepo;
  transport: CloudTransport;
  /** Answers the copy's id. */
  duplicateGuide: (id: string) => string;
  version: string;
  computer: string;
  autoEnabled: () => boolean;
  changed: () => void;
}

export interface Sync {
  api: ServedApi['sync'];
  tick(): void;
}

export function createSyncApi(_uses: SyncUses): Sync {
  return { api: unbuilt(), tick() {} };
}
