import type { SpeechSource, Voice } from '../speech';
import { operations } from './operations';

export interface SpeechApi {
  voices(): Promise<Voice[]>;
  /** Answers WAV bytes. An empty voice is the default one; rate 1 is normal. */
  speak(text: string, source: SpeechSource, voice: string, rate: number): Promise<Uint8Array>;
}

export const speechMethods = operations<SpeechApi>()('voices', 'speak');
