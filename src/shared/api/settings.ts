import type { AppSettings, SettingsPatch } from '../settings';
import { operations } from './operations';

export interface SettingsApi {
  get(): Promise<AppSettings>;
  update(patch: SettingsPatch): Promise<AppSettings>;
}

export const settingsMethods = operations<SettingsApi>()('get', 'update');
