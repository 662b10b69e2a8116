import { objectOrNull } from '@shared/json';
import { type AppSettings, defaultSettings, type SettingsPatch } from '@shared/settings';
import { readJsonWithBackup, writeFileAtomic } from '../atomic';
import { sanitize } from './rules';

/** Only these may be null; they hold a whole record otherwise. */
const NULLABLE_KEYS = new Set(['lastRegion']);

function mergeValue(key: string, current: unknown, next: unknown): unknown {
  if (NULLABLE_KEYS.has(key)) {
    if (next === null) return null;
    if (current === null) return objectOrNull(next);
  }
  if (objectOrNull(current)) return mergeSettings(current, next);
  const sameType = typeof next === typeof current && Array.isArray(next) === Array.isArray(current);
  return sameType && next !== null ? next : current;
}

/** The base with the patch's values, as far as the base has their keys and their types agree. */
function mergeSettings<T>(base: T, patch: unknown): T {
  const changes = objectOrNull(patch);
  if (!objectOrNull(base) || !changes) return base;
  return Object.fromEntries(
    Object.entries(base as object).map(([key, current]) => [
      key,
      Object.hasOwn(changes, key) ? mergeValue(key, current, changes[key]) : current,
    ]),
  ) as T;
}

function merged(base: AppSettings, patch: unknown): AppSettings {
  return sanitize(structuredClone(mergeSettings(base, patch)));
}

/** The settings document, kept in one JSON file. Callers only ever get copies. */
export class SettingsStore {
  private value: AppSettings;

  constructor(private readonly file: string) {
    this.value = merged(defaultSettings, readJsonWithBackup(file));
  }

  get(): AppSettings {
    return structuredClone(this.value);
  }

  update(patch: SettingsPatch): AppSettings {
    this.value = merged(this.value, patch);
    writeFileAtomic(this.file, JSON.stringify(this.value, null, 2));
    return this.get();
  }

  /**
   * A page's update. The core writes backups into their folder and trusts what lies there, so a page may
   * go back to the standard folder but never name another.
   */
  updateFromPage(patch: SettingsPatch): AppSettings {
    const folder = patch?.backup?.folder;
    if (!folder || folder === this.value.backup.folder) return this.update(patch);
    return this.update({ ...patch, backup: { ...patch.backup, folder: undefined } });
  }
}
