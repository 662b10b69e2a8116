import { withInstructions } from '@shared/ai/prompts';
import {
  type AiPreferences,
  type AiRequest,
  type AiStatus,
  type NarrationSegment,
  providerInfo,
} from '@shared/ai/types';
import { speak, transcribe, transcribeSegments } from './audio';
import { complete, listModels } from './client';
import { type AiClientConfig, AiError } from './config';
import type { KeyStore } from './keys';

interface AiServiceUses extends Pick<AiClientConfig, 'http'> {
  settings: () => AiPreferences;
  keys: KeyStore;
}

/** The one way from the pages to the person's AI provider. The key never leaves the core. */
export class AiService {
  private readonly running = new Map<string, AbortController>();

  constructor(private readonly uses: AiServiceUses) {}

  config(): AiClientConfig {
    const settings = this.uses.settings();
    return { settings, key: this.uses.keys.get(settings.provider), http: this.uses.http };
  }

  status(): AiStatus {
    const config = this.config();
    const { provider, model, sendScreenshots } = config.settings;
    const { label, transcription, local } = providerInfo(provider);
    const problem = problemOf(config);
    const ready = problem === null;
    const hasKey = config.key !== null;
    return {
      provider,
      label,
      model,
      hasKey,
      ready,
      problem,
      canTranscribe: transcription && ready,
      local,
      sendScreenshots,
    };
  }

  setKey(key: string | null): void {
    this.uses.keys.set(this.uses.settings().provider, key);
  }

  models(): Promise<string[]> {
    return listModels(this.config());
  }

  async test(): Promise<string> {
    const request = { system: 'Reply with the single word: ready', text: 'Are you ready?', maxTokens: 16 };
    return (await complete(this.config(), { ...request, partial: true })).slice(0, 60);
  }

  async complete({ id, system, text, images, maxTokens, guideInstructions }: AiRequest): Promise<string> {
    const config = this.config();
    const { sendScreenshots, instructions } = config.settings;
    if (!sendScreenshots && images?.length)
      throw new AiError('Sending screenshots is turned off in Settings → AI');
    const instructed = withInstructions(system, { global: instructions, guide: guideInstructions });
    return this.cancellable(id, (signal) =>
      complete(config, { system: instructed, text, images, maxTokens }, signal),
    );
  }

  cancel(id: string): void {
    this.running.get(id)?.abort();
    this.running.delete(id);
  }

  speak(text: string, voice: string): Promise<Uint8Array> {
    return speak(this.config(), text, voice);
  }

  transcribeSegments(
    audio: Uint8Array,
    mime: string,
    durationSeconds: number,
    id: string,
  ): Promise<NarrationSegment[]> {
    const config = this.config();
    return this.cancellable(id, (signal) =>
      transcribeSegments(config, audio, mime, spokenLanguage(config), durationSeconds, signal),
    );
  }

  transcribe(audio: Uint8Array, mime: string): Promise<string> {
    const config = this.config();
    return transcribe(config, audio, mime, spokenLanguage(config));
  }

  private async cancellable<T>(id: string, work: (signal: AbortSignal) => Promise<T>): Promise<T> {
    this.cancel(id);
    const controller = new AbortController();
    this.running.set(id, controller);
    try {
      return await work(controller.signal);
    } finally {
      if (this.running.get(id) === controller) this.running.delete(id);
    }
  }
}

function problemOf({ settings, key }: AiClientConfig): string | null {
  if (settings.provider === 'none') return 'AI is off';
  if (providerInfo(settings.provider).needsKey && !key) return 'Add your API key';
  return settings.model.trim() ? null : 'Choose a model';
}

/** The writing language is free text; transcription takes only a two-letter code. */
function spokenLanguage({ settings }: AiClientConfig): string {
  return /^[a-z]{2}$/i.test(settings.language) ? settings.language.toLowerCase() : '';
}
