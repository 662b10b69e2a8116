import type { ServedApi } from '@shared/api';
import type { Voice } from '@shared/speech';
import type { AiService } from '../ai/service';

/** The voices that the computer itself brings. */
export interface SystemVoices {
  list(): Promise<Voice[]>;
  speak(text: string, voice: string, rate: number): Promise<Uint8Array>;
}

export function speechOperations(voices: SystemVoices, ai: AiService): ServedApi['speech'] {
  return {
    voices: () => voices.list(),
    speak: (text, source, voice, rate) =>
      source === 'ai' ? ai.speak(text, voice) : voices.speak(text, voice, rate),
  };
}
