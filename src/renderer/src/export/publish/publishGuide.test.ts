import { defaultGuideSettings } from '@shared/defaults';
import { testDocument, testGuide } from '@shared/export/testGuide';
import type { PublishedRecord } from '@shared/publish';
import { beforeEach, expect, test, vi } from 'vitest';
import { ExportCancelled } from '../cancelled';
import { changedSincePublished, publishGuide } from './publishGuide';

const core = vi.hoisted(() => {
  const core = {
    on: () => {},
    guides: { get: vi.fn(), list: vi.fn() },
    folders: {
      list: async () => [
        { id: 'inner', title: 'Expenses', parentId: 'outer' },
        { id: 'outer', title: 'Finance', parentId: 'gone' },
      ],
    },
    export: { cancel: vi.fn(async () => {}) },
    publish: {
      publish: vi.fn(
        async (_job: { id?: string }): Promise<object | null> => ({
          id: '5',
          url: '',
          updated: true,
          warning: 'No room.',
        }),
      ),
    },
  };
  vi.stubGlobal('api', core);
  return core;
});
const buildExport = vi.hoisted(() => vi.fn());
vi.mock('../pipeline', () => ({ buildExport }));

const record: PublishedRecord = {
  id: '5',
  url: '',
  at: '2026-01-02T00:00:00.000Z',
  title: 'Guide',
  format: 'article',
  destination: { parentId: 'org:7', parentName: 'Acme', folder: '' },
};
const guide = testGuide({
  folderId: 'inner',
  settings: { ...defaultGuideSettings, published: { ninjaone: record } },
});

beforeEach(() => {
  core.guides.get.mockResolvedValue(guide);
  const files = [{ path: 'guide.docx', data: new Uint8Array([1]) }];
  buildExport.mockResolvedValue({
    doc: testDocument([]),
    fill: (text: string) => text.replace('[[Client]]', 'Acme'),
    guideUpdatedAt: 'after the scans',
    files,
    main: 'guide.docx',
    warnings: ['A screenshot is gone.'],
  });
});

test('an update keeps the format and place of the last publication, whatever the settings say', async () => {
  const progress: string[] = [];
  const answer = await publishGuide('guide', 'ninjaone', { onProgress: (text) => progress.push(text) });
  expect(answer.warning).toBe('No room. A screenshot is gone.');
  expect(core.publish.publish.mock.lastCall![0]).toMatchObject({
    ...record.destination,
    mode: 'update',
    format: 'article',
    guideUpdatedAt: 'after the scans',
  });
  expect(buildExport.mock.lastCall![1].noImages).toBe(true);
  expect(progress).toEqual(['Preparing article…', 'Publishing to NinjaOne…']);
});

test.each([
  ['a place that was chosen for a new page', 'org:9', 'Initech', 'Acme'],
  ['the new name of its organization', 'org:7', 'Acme Ltd', 'Acme Ltd'],
])('an update stays where its page is, and is given %s', async (_, parentId, parentName, sent) => {
  await publishGuide('guide', 'ninjaone', { mode: 'update', parentId, parentName });
  expect(core.publish.publish.mock.lastCall![0]).toMatchObject({ parentId: 'org:7', parentName: sent });
});

test('a new copy takes nothing from it', async () => {
  await publishGuide('guide', 'ninjaone', { mode: 'new', format: 'docx', title: ' a/[[Client]] ' });
  expect(core.publish.publish.mock.lastCall![0]).toMatchObject({
    parentId: undefined,
    folder: undefined,
    folders: ['Finance', 'Expenses'],
    title: 'a/Acme',
    file: { name: 'a Acme.docx' },
  });
});

test.each([
  ['5', 'new'],
  ['4', 'update'],
])('a new page beside page %s is a job of mode %s when page 5 is recorded', async (besidePageId, mode) => {
  await publishGuide('guide', 'ninjaone', { besidePageId, format: 'article' });
  expect(core.publish.publish.mock.lastCall![0]).toMatchObject({ mode, recordedId: '5' });
});

test('lists the guides that changed after they went to that target', async () => {
  const edited = { ...guide, updatedAt: '2026-01-03T00:00:00.000Z' };
  core.guides.list.mockResolvedValue([edited, guide, testGuide()]);
  expect(await changedSincePublished('ninjaone')).toEqual([edited]);
  expect(await changedSincePublished('notion')).toEqual([]);
});

test('Cancel reaches the core, which alone knows whether it came in time', async () => {
  const controller = new AbortController();
  const publishing = () => publishGuide('guide', 'ninjaone', { signal: controller.signal });
  core.publish.publish.mockImplementationOnce(({ id }) => {
    controller.abort();
    expect(core.export.cancel).toHaveBeenCalledWith(id);
    return Promise.resolve(null);
  });
  await expect(publishing()).rejects.toThrow(ExportCancelled);
  core.publish.publish.mockClear();
  await expect(publishing()).rejects.toThrow(ExportCancelled);
  expect(core.publish.publish).not.toHaveBeenCalled();
});
