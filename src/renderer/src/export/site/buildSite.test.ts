import type { ExportFile } from '@shared/export/job';
import { testGuide } from '@shared/export/testGuide';
import type { Guide } from '@shared/records';
import { defaultSettings } from '@shared/settings';
import { defaultSiteOptions } from '@shared/site/siteScope';
import { beforeEach, expect, test, vi } from 'vitest';
import { ExportCancelled } from '../cancelled';
import { buildSite, type SiteBuildInput } from './buildSite';

let guides: Guide[];
let written: ExportFile[];
/** What earlier exports left in the folder. */
let earlier: string[];
const site = {
  begin: vi.fn(async () => ({ token: 'token', earlier })),
  beginHosted: async () => 'token',
  write: async (_: string, files: ExportFile[]) => void written.push(...files),
  finish: vi.fn(async () => 'index'),
  cancel: vi.fn(() => Promise.reject(new Error('The core is gone'))),
};

beforeEach(() => {
  vi.clearAllMocks();
  guides = [...'cab'].map((title) => testGuide({ id: title, title }));
  written = [];
  earlier = [];
  vi.stubGlobal('api', {
    guides: { list: async () => guides, get: async (id: string) => guides.find((guide) => guide.id === id) },
    folders: { list: async () => [] },
    steps: { list: async () => [], queuedScans: async () => 0 },
    site,
  });
});

const build = (input: Partial<SiteBuildInput> = {}) =>
  buildSite({
    scope: { kind: 'library' },
    site: defaultSiteOptions,
    settings: defaultSettings,
    dir: '/out',
    mayRemove: () => Promise.reject(new Error('Nothing is removed')),
    ...input,
  });

test('guides are written in reading order, in the brand’s color', async () => {
  const onProgress = vi.fn();
  const settings = {
    ...defaultSettings,
    brand: { ...defaultSettings.brand, enabled: true, color: '#aa0000' },
  };
  await build({ onProgress, settings });
  expect(onProgress.mock.calls.map(String)).toEqual(['0,3,a', '1,3,b', '2,3,c', '3,3,Home page']);
  expect(written.filter(({ data }) => String(data).includes('#aa0000')).map(({ path }) => path)).toEqual([
    'guides/a.html',
    'guides/b.html',
    'guides/c.html',
    'index.html',
    'dovra-look.json',
  ]);
  expect(site.finish).toHaveBeenCalledWith('token', { name: 'Help center', guides: 3 });
});

test('titles show their placeholders filled, and the address of a page does not change with them', async () => {
  guides = [testGuide({ id: 'a', title: '[[Client]] setup' })];
  await build({ settings: { ...defaultSettings, placeholders: [{ key: 'Client', value: 'Acme' }] } });
  expect(written.map(({ path }) => path)).toContain('guides/client-setup.html');
  for (const { data } of written) expect(String(data)).not.toContain('[[Client]]');
});

const everything = ['a', 'b', 'c', 'deleted'].map((name) => `guides/${name}.html`);
const published = { site: 'help', kind: 'library' as const, folderId: '', ids: [] };

test.each([
  ['a folder', { dir: '/out' }, everything],
  ['a hosted help center', { dir: null, published }, []],
])('one guide replaces the whole site in %s only when the person agrees', async (_, to, left) => {
  earlier = left;
  const mayRemove = vi.fn(async () => false);
  const one = { ...to, scope: { kind: 'guides' as const, ids: ['a'] }, mayRemove };
  await expect(build(one)).rejects.toThrow(ExportCancelled);
  expect(mayRemove).toHaveBeenCalledWith(2);
  expect(written).toEqual([]);
  expect(site.cancel).toHaveBeenCalledWith('token');

  mayRemove.mockResolvedValue(true);
  await build(one);
  expect(written.map(({ path }) => path)).toContain('guides/a.html');
  // All guides together lose no page, so nothing is asked.
  await build(to);
});

test('a cancelled build is never finished, and says so even when the core cannot be told', async () => {
  const controller = new AbortController();
  const onProgress = (done: number) => done === 1 && controller.abort();
  await expect(build({ signal: controller.signal, onProgress })).rejects.toThrow(ExportCancelled);
  expect(written.map(({ path }) => path)).toEqual(['guides/a.html']);
  expect(site.cancel).toHaveBeenCalledWith('token');
  expect(site.finish).not.toHaveBeenCalled();
});

test('nothing is begun without a guide to show', async () => {
  await expect(build({ scope: { kind: 'guides', ids: [] } })).rejects.toThrow('There are no guides');
  guides = guides.map((guide) => ({ ...guide, settings: { ...guide.settings, keepOffSites: true } }));
  await expect(build()).rejects.toThrow('Every guide chosen is marked Keep off websites');
  expect(site.begin).not.toHaveBeenCalled();
});
