import type { ServedApi } from '@shared/api';
import type { AppSettings } from '@shared/settings';
import type { SettingsStore } from '../settings';

export function settingsOperations(
  settings: SettingsStore,
  onChanged: (next: AppSettings) => void,
): ServedApi['settings'] {
  return {
    get: () => settings.get(),
    update(patch) {
      const next = settings.updateFromPage(patch);
      onChanged(next);
      return next;
    },
  };
}
