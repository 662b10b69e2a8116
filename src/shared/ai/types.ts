export type AiProvider = 'none' | 'anthropic' | 'openai' | 'openrouter' | 'ollama' | 'compatible';

interface AiProviderInfo {
  provider: AiProvider;
  label: string;
  description: string;
  /** Nothing is sent before a key is stored. */
  needsKey: boolean;
  baseUrl: string;
  /** The model chosen when the person picks this provider. */
  model: string;
  /** It turns speech into text and text into speech. */
  transcription: boolean;
  /** It runs on this computer. */
  local: boolean;
}

const OFF: AiProviderInfo = {
  provider: 'none',
  label: 'Off',
  description: 'No AI features.',
  needsKey: false,
  baseUrl: '',
  model: '',
  transcription: false,
  local: true,
};

/** In the order in which the settings show them. */
export const AI_PROVIDERS: readonly AiProviderInfo[] = [
  OFF,
  {
    provider: 'anthropic',
    label: 'Anthropic (Claude)',
    description: 'Claude models with your own API key.',
    needsKey: true,
    baseUrl: 'https://api.anthropic.com',
    model: 'claude-sonnet-5-5',
    transcription: false,
    local: false,
  },
  {
    provider: 'openai',
    label: 'OpenAI',
    description: 'OpenAI models with your own API key.',
    needsKey: true,
    baseUrl: 'https://api.openai.com/v1',
    model: '',
    transcription: true,
    local: false,
  },
  {
    provider: 'openrouter',
    label: 'OpenRouter',
    description: 'Hundreds of models through one key.',
    needsKey: true,
    baseUrl: 'https://openrouter.ai/api/v1',
    model: '',
    transcription: false,
    local: false,
  },
  {
    provider: 'ollama',
    label: 'Ollama (on this PC)',
    description: 'Local models. Nothing leaves your computer.',
    needsKey: false,
    baseUrl: 'http://localhost:11434',
    model: '',
    transcription: false,
    local: true,
  },
  {
    provider: 'compatible',
    label: 'OpenAI-compatible server',
    description: 'LM Studio, vLLM, a company gateway…',
    needsKey: false,
    baseUrl: 'http://localhost:1234/v1',
    model: '',
    transcription: true,
    local: false,
  },
];

export function isAiProvider(value: unknown): value is AiProvider {
  return AI_PROVIDERS.some((info) => info.provider === value);
}

/** An unknown provider counts as none. */
export function providerInfo(provider: string): AiProviderInfo {
  return AI_PROVIDERS.find((info) => info.provider === provider) ?? OFF;
}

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
