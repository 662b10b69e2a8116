import { type AiPreferences, defaultAiSettings } from './ai/types';
import { type BrandKit, defaultBrand } from './brand';
import { defaultHotkeys, type HotkeyPreferences } from './capture/hotkeys';
import { type CapturePreferences, defaultCapturePreferences } from './capture/preferences';
import { defaultExportSettings, type ExportSettings } from './export/options';
import type { GuideSortKey, SortDirection } from './library';
import { defaultPublishSettings, type PublishSettings } from './publish';
import type { Placeholder } from './records';
import { defaultSiteOptions, type SiteOptions } from './site/siteScope';
import { type BackupPreferences, defaultBackupPreferences } from './transfer/backups';

export interface GeneralPreferences {
  /** "MM/DD/YYYY", "DD/MM/YYYY" or "YYYY-MM-DD". */
  dateFormat: string;
  spellcheck: boolean;
  /** How many steps export previews show. */
  previewPdfSteps: number;
  /** Slower capture that also works in virtual machines and remote desktops. */
  compatibilityCapture: boolean;
  theme: 'system' | 'light' | 'dark';
  autoUpdate: boolean;
  tray: boolean;
  closeToTray: boolean;
  startWithWindows: boolean;
  /** Empty means the operating system's user name. */
  userName: string;
}

interface LibraryPreferences {
  sortBy: GuideSortKey;
  sortDir: SortDirection;
}

export interface AppSettings {
  general: GeneralPreferences;
  library: LibraryPreferences;
  capture: CapturePreferences;
  hotkeys: HotkeyPreferences;
  placeholders: Placeholder[];
  ai: AiPreferences;
  site: SiteOptions;
  brand: BrandKit;
  backup: BackupPreferences;
  publish: PublishSettings;
  export: ExportSettings;
}

type Patch<T> = T extends readonly unknown[] ? T : T extends object ? { [K in keyof T]?: Patch<T[K]> } : T;

/** Only what changes, nested like the document. Lists are replaced whole. */
export type SettingsPatch = Patch<AppSettings>;

/** The file is written in this order of keys. */
export const defaultSettings: AppSettings = {
  general: {
    dateFormat: 'MM/DD/YYYY',
    spellcheck: true,
    previewPdfSteps: 5,
    compatibilityCapture: false,
    theme: 'system',
    autoUpdate: true,
    tray: true,
    closeToTray: false,
    startWithWindows: false,
    userName: '',
  },
  library: { sortBy: 'updatedAt', sortDir: 'desc' },
  capture: defaultCapturePreferences,
  hotkeys: defaultHotkeys,
  placeholders: [],
  ai: defaultAiSettings,
  site: defaultSiteOptions,
  brand: defaultBrand,
  backup: defaultBackupPreferences,
  publish: defaultPublishSettings,
  export: defaultExportSettings,
};
