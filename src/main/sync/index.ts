import type { ServedApi } from '@shared/api';
import { SyncClient, type SyncUses } from './syncClient';

export interface Sync {
  api: ServedApi['sync'];
  /** For the core's timer. Never fails. */
  tick(): Promise<void>;
  /** Finds out which guides a newly connected account keeps. Never fails. */
  learnAccount(): Promise<void>;
}

export function createSyncApi(uses: SyncUses): Sync {
  const client = new SyncClient(uses);
  return {
    api: {
      status: () => client.status(),
      run: () => client.run(),
      keep: (guideIds) => client.keep(guideIds),
      stop: (guideId, removeFromCloud) => client.stop(guideId, removeFromCloud),
      download: (cloudId) => client.download(cloudId),
      discard: (cloudId) => client.discard(cloudId),
      resolve: (guideId, choice) => client.resolve(guideId, choice),
      history: (guideId) => client.history(guideId),
      restore: (guideId, revision) => client.restore(guideId, revision),
      badges: () => client.badges(),
      hold: (guideId) => client.hold(guideId),
    },
    tick: () => client.tick(),
    learnAccount: () => client.learnAccount(),
  };
}
