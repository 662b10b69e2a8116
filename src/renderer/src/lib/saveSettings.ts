import type { SettingsPatch } from '@shared/settings';
import { useSettings } from '@/stores/settings';
import { attempt } from './actions';

/** For controls that save at once: they go on showing the stored value when it fails. */
export function saveSettings(patch: SettingsPatch): void {
  void attempt(() => useSettings.getState().update(patch));
}
