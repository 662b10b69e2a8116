import { loadNative, requireNative } from '../native';
import type { SystemVoices } from '../service/speech';

export const systemVoices: SystemVoices = {
  list: async () => loadNative().module?.listVoices() ?? [],
  speak: async (text, voice, rate) => requireNative().synthesizeSpeech(text, voice, rate),
};
