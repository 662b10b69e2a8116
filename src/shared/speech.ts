export interface Voice {
  id: string;
  name: string;
  language?: string;
}

/** Where a spoken text comes from: the computer's own voices or the AI provider's. */
export type SpeechSource = 'windows' | 'ai';

/** The voices of OpenAI-style speech endpoints. */
export const AI_VOICES: readonly Voice[] = 'Alloy Ash Ballad Coral Echo Fable Nova Onyx Sage Shimmer'
  .split(' ')
  .map((name) => ({ id: name.toLowerCase(), name, language: '' }));
