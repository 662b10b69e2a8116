import type { AiStatus } from '@shared/ai/types';
import { useEffect } from 'react';
import { create } from 'zustand';

interface AiStore {
  /** Null until it was first read, which counts as not ready. */
  status: AiStatus | null;
  refresh(): Promise<void>;
}

export const useAi = create<AiStore>((set) => ({
  status: null,
  refresh: async () => set({ status: await api.ai.status() }),
}));

export async function aiStatus(): Promise<AiStatus> {
  await useAi.getState().refresh();
  return useAi.getState().status!;
}

const refreshQuietly = () => void aiStatus().catch(() => {});

api.on('settings-changed', refreshQuietly);

/** The status, read afresh when the view opens. */
export function useAiStatus(): AiStatus | null {
  useEffect(refreshQuietly, []);
  return useAi((state) => state.status);
}
