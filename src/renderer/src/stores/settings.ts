import { type AppSettings, defaultSettings, type SettingsPatch } from '@shared/settings';
import { create } from 'zustand';

interface SettingsStore {
  /** The defaults until the first load. */
  settings: AppSettings;
  loaded: boolean;
  load(): Promise<void>;
  /** Sends what changes; the document shown is always the one the core answered. */
  update(patch: SettingsPatch): Promise<void>;
}

export const useSettings = create<SettingsStore>((set) => ({
  settings: defaultSettings,
  loaded: false,
  load: async () => set({ settings: await api.settings.get(), loaded: true }),
  update: async (patch) => set({ settings: await api.settings.update(patch) }),
}));

api.on('settings-changed', (settings) => useSettings.setState({ settings }));
