import type { SettingsPatch } from '@shared/settings';
import { saveSettings } from '@/lib/saveSettings';

/** Each control saves only its own field. */
export const saveCapture = (capture: SettingsPatch['capture']) => saveSettings({ capture });
