import type { GuideSummary } from '@shared/records';
import { create } from 'zustand';
import { recordReportError } from '@/lib/reportErrors';

interface SharedSets {
  /** The reusable step sets, the newest change first. */
  sets: GuideSummary[];
  loaded: boolean;
  load(): Promise<void>;
}

export const useSharedSets = create<SharedSets>((set) => ({
  sets: [],
  loaded: false,
  load: async () => set({ sets: await api.shared.list(), loaded: true }),
}));

api.on('library-changed', () => {
  const { loaded, load } = useSharedSets.getState();
  if (loaded) load().catch((error) => recordReportError('Loading reusable steps', error));
});
