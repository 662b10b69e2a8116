import type { ServedApi } from '@shared/api';
import type { AppSettings } from '@shared/settings';
import { unbuiltClass } from '../unbuilt';
import type { KeyStore } from './keys';

export type AiService = ServedApi['ai'] & {
  /** WAV bytes of the text, spoken by the provider's voice. */
  speak(text: string, voice: string): Promise<Uint8Array>;
};

export const AiService = unbuiltClass<AiService, [{ settings: () => AppSettings['ai']; keys: KeyStore }]>();
