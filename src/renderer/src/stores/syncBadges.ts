import type { SyncState } from '@shared/cloud/sync';
import { useEffect } from 'react';
import { create } from 'zustand';
import { toast } from '@/components/dialogs';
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

/** Reports what was done with these guides, unless one still differs from its cloud version and waits for a choice. */
export async function toastDone(guideIds: readonly string[], done: string): Promise<void> {
  await useBadgeStore.getState().load();
  const { badges } = useBadgeStore.getState();
  toast(guideIds.some((id) => badges[id] === 'conflict') ? 'Some guides need a decision' : done);
}

/** Keeps the badges fresh while the calling view is shown. Each badge reads its own state from the store. */
export function useSyncBadges(): void {
  const load = useBadgeStore((store) => store.load);
  useEffect(() => void load(), [load]);
  useInterval(load, 20_000);
  useApiEvent('library-changed', load);
  useWindowEvent('focus', load);
}
