import type { SyncState } from '@shared/cloud/sync';
import { useEffect } from 'react';
import { create } from 'zustand';
import { useApiEvent } from '@/lib/useApiEvent';
import { useInterval } from '@/lib/useInterval';
import { useWindowEvent } from '@/lib/useWindowEvent';

interface BadgeStore {
  /** By guide id. */
  badges: Record<string, SyncState>;
  load(): Promise<void>;
}

export const useBadgeStore = create<BadgeStore>((set) => ({
  badges: {},
  load: () =>
    api.sync.badges().then(
      (badges) => set({ badges }),
      // The old badges stay.
      () => {},
    ),
}));

/** Keeps the badges fresh while the calling view is shown. Each badge reads its own state from the store. */
export function useSyncBadges(): void {
  const load = useBadgeStore((store) => store.load);
  useEffect(() => void load(), [load]);
  useInterval(load, 20_000);
  useApiEvent('library-changed', load);
  useWindowEvent('focus', load);
}
