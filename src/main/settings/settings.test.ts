import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { defaultSettings, type SettingsPatch } from '@shared/settings';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { SettingsStore } from '.';

let folder: string;
let file: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'dovra-settings-'));
  file = join(folder, 'settings.json');
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

/** The document that a stored file gives. */
function loaded(stored: unknown) {
  writeFileSync(file, JSON.stringify(stored));
  return new SettingsStore(file).get();
}

/** The document after one patch, which may hold anything. */
function patched(patch: unknown) {
  return new SettingsStore(file).update(patch as SettingsPatch);
}

describe('what the store accepts', () => {
  it('keeps the defaults for whatever does not fit them', () => {
    const settings = loaded({
      general: ['not', 'a', 'section'],
      capture: { delayMs: '300', trigger: 'hotkey-only', unknown: 1 },
      hotkeys: { startStop: null, fifth: 'F5' },
      removedSection: {},
    });
    expect(settings).toEqual({
      ...defaultSettings,
      capture: { ...defaultSettings.capture, trigger: 'hotkey-only' },
    });
  });

  it('replaces lists whole and lets only the last region be null', () => {
    const region = { x: -10, y: 0, width: 300, height: 200 };
    patched({ placeholders: [{ key: 'a', value: '1' }], capture: { lastRegion: region } });
    expect(patched({}).placeholders).toEqual([{ key: 'a', value: '1' }]);
    expect(patched({ capture: { lastArea: null } }).capture).toMatchObject({
      lastArea: 'screen',
      lastRegion: region,
    });
    const cleared = patched({ placeholders: [], capture: { lastRegion: null } });
    expect([cleared.placeholders, cleared.capture.lastRegion]).toEqual([[], null]);
  });

  it.each<[name: string, patch: SettingsPatch | object, expected: object]>([
    ['an unknown theme', { general: { theme: 'neon' } }, { general: { theme: 'system' } }],
    [
      'a user name with stray blanks',
      { general: { userName: `  Ada \t ${'L'.repeat(300)}` } },
      { general: { userName: `Ada ${'L'.repeat(116)}` } },
    ],
    ['an unknown sort column', { library: { sortBy: 'id; drop' } }, { library: { sortBy: 'updatedAt' } }],
    [
      'backup numbers of zero',
      { backup: { intervalHours: 0, keep: 0 } },
      { backup: { intervalHours: 24, keep: 10 } },
    ],
    [
      'backup numbers out of range',
      { backup: { intervalHours: -5, keep: 500 } },
      { backup: { intervalHours: 1, keep: 100 } },
    ],
    ['a broken backup interval', { backup: { intervalHours: 2.6 } }, { backup: { intervalHours: 3 } }],
    ['a logo of another kind', { brand: { logo: 'data:image/gif;base64,R0lG' } }, { brand: { logo: '' } }],
    [
      'a logo that is too large',
      { brand: { logo: 'data:image/png;base64,'.padEnd(3_000_001, 'A') } },
      { brand: { logo: '' } },
    ],
    ['a brand colour by name', { brand: { color: 'red' } }, { brand: { color: '#1f66dd' } }],
    [
      'an unknown AI provider',
      { ai: { provider: 'other', tone: 'rude' } },
      { ai: { provider: 'none', tone: 'neutral' } },
    ],
    [
      'a format under another key',
      { export: { last: { gif: { format: 'pdf' } } } },
      { export: { last: { gif: { format: 'gif' } } } },
    ],
    [
      'lists with damaged entries',
      { placeholders: [null, { key: 1 }, { key: 'k', value: 'v' }], export: { presets: [{ id: 'x' }] } },
      { placeholders: [{ key: 'k', value: 'v' }], export: { presets: [] } },
    ],
    [
      'a region without a size',
      { capture: { lastRegion: { x: 1, y: 1 } } },
      { capture: { lastRegion: null } },
    ],
    [
      'publishing fields',
      {
        publish: {
          wordpress: { type: 'blog', status: 'live' },
          cloud: { site: ' My-Help ' },
          ninjaone: { host: 'eu.example.test/app#x', format: 'html', organizationId: 1.5 },
        },
      },
      {
        publish: {
          wordpress: { type: 'page', status: 'draft' },
          cloud: { site: 'my-help' },
          ninjaone: { host: 'https://eu.example.test', format: 'article', organizationId: 0 },
        },
      },
    ],
  ])('mends %s', (_name, patch, expected) => {
    expect(patched(patch)).toMatchObject(expected);
  });

  it('lets a page reset the backup folder, not choose one', () => {
    const store = new SettingsStore(file);
    store.update({ backup: { folder: '/mnt/backups' } });
    const answer = store.updateFromPage({ backup: { folder: '//host/share', keep: 3 } });
    expect(answer.backup).toMatchObject({ folder: '/mnt/backups', keep: 3 });
    expect(store.updateFromPage({ backup: { folder: '' } }).backup.folder).toBe('');
  });

  it('hands out copies only', () => {
    const store = new SettingsStore(file);
    store.get().placeholders.push({ key: 'x', value: 'y' });
    store.update({}).general.userName = 'Changed';
    expect(store.get()).toEqual(defaultSettings);
  });
});

describe('the settings file', () => {
  it('is written whole, in the order of the defaults, with the one before as its copy', () => {
    patched({ general: { userName: 'One' } });
    const first = readFileSync(file, 'utf8');
    patched({ export: { draftWatermark: false }, general: { userName: 'Two' } });
    expect(readFileSync(`${file}.bak`, 'utf8')).toBe(first);
    const text = readFileSync(file, 'utf8');
    expect(Object.keys(JSON.parse(text))).toEqual(Object.keys(defaultSettings));
    expect(text).toContain('\n  "general": {\n    "dateFormat"');
    expect(existsSync(`${file}.tmp`)).toBe(false);
  });

  it('comes back from its copy when damaged, and the damage never replaces the copy', () => {
    patched({ general: { userName: 'Good' } });
    patched({ general: { userName: 'Newer' } });
    writeFileSync(file, '{"general": {"userN');
    const store = new SettingsStore(file);
    expect(store.get().general.userName).toBe('Good');
    store.update({ general: { userName: 'Again' } });
    expect(JSON.parse(readFileSync(`${file}.bak`, 'utf8')).general.userName).toBe('Good');
  });

  it('stays as it was when writing fails, while the run goes on with the new settings', () => {
    patched({ general: { userName: 'Kept' } });
    const store = new SettingsStore(file);
    mkdirSync(`${file}.tmp`);
    expect(() => store.update({ general: { userName: 'Lost' } })).toThrow();
    expect(store.get().general.userName).toBe('Lost');
    expect(new SettingsStore(file).get().general.userName).toBe('Kept');
  });
});
