export type AiProvider = 'none' | 'anthropic' | 'openai' | 'openrouter' | 'ollama' | 'compatible';

export interface AiPreferences {
  provider: AiProvider;
  model: string;
  /** Empty is the provider's own address. */
  baseUrl: string;
  sendScreenshots: boolean;
  language: string;
  tone: 'neutral' | 'friendly' | 'formal';
  instructions: string;
  transcriptionModel: string;
  speechModel: string;
}

/** The longest standing instructions kept, the person's and each guide's. */
export const MAX_INSTRUCTIONS = 2000;

export const defaultAiSettings: AiPreferences = {
  provider: 'none',
  model: '',
  baseUrl: '',
  sendScreenshots: true,
  language: '',
  tone: 'neutral',
  instructions: '',
  transcriptionModel: 'whisper-1',
  speechModel: 'gpt-4o-mini-tts',
};

export interface AiStatus {
  provider: AiProvider;
  label: string;
  model: string;
  hasKey: boolean;
  ready: boolean;
  problem: string | null;
  canTranscribe: boolean;
  local: boolean;
  sendScreenshots: boolean;
}

export interface AiImage {
  mime: string;
  base64: string;
}

export interface AiRequest {
  /** Names the request for cancelling. */
  id: string;
  feature: 'ai.steps' | 'ai.summary' | 'ai.translate' | 'ai.rewrite';
  system: string;
  text: string;
  images?: AiImage[];
  maxTokens?: number;
  guideInstructions?: string;
}

export interface NarrationSegment {
  /** Seconds from the start of the audio. */
  start: number;
  end: number;
  text: string;
}
