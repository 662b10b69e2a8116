export interface Voice {
  id: string;
  name: string;
  language?: string;
}

/** Where a spoken text comes from: the computer's own voices or the AI provider's. */
export type SpeechSource = 'windows' | 'ai';
