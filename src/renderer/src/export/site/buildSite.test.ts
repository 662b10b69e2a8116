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
const site = {
  begin: vi.fn(async () => 'token'),
  write: async (_: string, files: ExportFile[]) => void written.push(...files),
  finish: vi.fn(async () => 'index'),
  cancel: vi.fn(() => Promise.reject(new Error('The core is gone'))),
};

beforeEach(() => {
  vi.clearAllMocks();
  guides = [...'cab'].map((title) => testGuide({ id: title, title }));
  written = [];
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
