import { create } from 'zustand';

/** What a guide made from a recording tells the step writer that opens right after. */
export interface VideoHints {
  /** The words said during each step, by step id. */
  narration: Record<string, string>;
  /** The steps were made from logged clicks. */
  clicks: boolean;
}

interface VideoHintsStore {
  byGuide: Record<string, VideoHints>;
  set(guideId: string, hints: VideoHints): void;
  clear(guideId: string): void;
}

export const useVideoHints = create<VideoHintsStore>((set) => ({
  byGuide: {},
  set: (guideId, hints) => set(({ byGuide }) => ({ byGuide: { ...byGuide, [guideId]: hints } })),
  clear: (guideId) => set(({ byGuide: { [guideId]: _cleared, ...byGuide } }) => ({ byGuide })),
}));
