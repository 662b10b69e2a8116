import { defaultExportOptions } from '@shared/export/options';
import { testGuide, testStep } from '@shared/export/testGuide';
import { defaultSettings } from '@shared/settings';
import { beforeEach, expect, test, vi } from 'vitest';

const core = vi.hoisted(() => {
  const state = { chosen: vi.fn(), write: vi.fn(), cancel: vi.fn(), update: vi.fn() };
  vi.stubGlobal('api', {
    on: () => {},
    guides: { get: async () => testGuide() },
    steps: { list: async () => [testStep({ id: 'one' })], queuedScans: async () => 0 },
    settings: { update: state.update },
    export: { chooseTarget: state.chosen, write: state.write, cancel: state.cancel },
  });
  return state;
});

const renderVideo = vi.hoisted(() => vi.fn());
vi.mock('./video/renderVideo', () => ({ renderVideo }));

import { useDialogStore } from '@/components/dialogs';
import { recentReportErrors } from '@/lib/reportErrors';
import { createExportRun } from './exportRun';

const options = { ...defaultExportOptions, format: 'json' as const };
const messages = () => useDialogStore.getState().toasts.map(({ message }) => message);

beforeEach(() => {
  vi.resetAllMocks();
  core.chosen.mockResolvedValue({ dir: '/docs', name: 'Guide' });
  core.update.mockResolvedValue(defaultSettings);
  core.cancel.mockResolvedValue(undefined);
});

test('the options of a finished export are remembered', async () => {
  core.write.mockResolvedValue('/docs/Guide/guide.json');
  const run = createExportRun('guide', '');
  await run.getState().start(options);
  expect(core.chosen).toHaveBeenCalledWith('json', 'Guide');
  expect(core.update).toHaveBeenCalledWith({ export: { last: { json: options } } });
  expect(run.getState().status).toEqual({ phase: 'done', path: '/docs/Guide/guide.json', warnings: [] });
});

test('without a place to save nothing happens', async () => {
  core.chosen.mockResolvedValue(null);
  const run = createExportRun('guide', 'Guide');
  await run.getState().start(options);
  expect(run.getState().status).toEqual({ phase: 'idle' });
  expect(core.write).not.toHaveBeenCalled();
});

test('a failure is told, and remembered for problem reports', async () => {
  core.write.mockRejectedValue(new Error('Your disk is full.'));
  const run = createExportRun('guide', 'Guide');
  await run.getState().start(options);
  expect(run.getState().status).toEqual({ phase: 'idle' });
  expect(messages()).toEqual(['Your disk is full.']);
  expect(recentReportErrors()).toMatchObject([{ source: 'Export' }]);
});

test('the core hears of a cancelled export, and nobody else does', async () => {
  const told = messages().length;
  core.write.mockImplementation(({ id }) => {
    run.getState().cancel();
    expect(core.cancel).toHaveBeenCalledWith(id);
    return Promise.resolve(null);
  });
  const run = createExportRun('guide', 'Guide');
  await run.getState().start(options);
  expect(run.getState().status).toEqual({ phase: 'idle' });
  expect(messages()).toHaveLength(told);
  expect(core.update).not.toHaveBeenCalled();
});

test('a video is rendered without asking, then saved as it is until the options change', async () => {
  const bytes = new Uint8Array([1, 2, 3]);
  renderVideo.mockResolvedValueOnce(bytes).mockResolvedValue(new Uint8Array());
  core.write.mockResolvedValue('/docs/Guide.mp4');
  const video = { ...options, format: 'video' as const };
  const { start } = createExportRun('guide', 'Guide').getState();
  await start(video);
  expect(core.chosen).not.toHaveBeenCalled();
  await start(video);
  await start({ ...video, numbering: false });
  expect(core.write.mock.calls).toMatchObject([[{ files: [{ path: 'guide.mp4', data: bytes }] }]]);
  expect(renderVideo).toHaveBeenCalledTimes(2);
});

test('a guide without screenshots makes no GIF', async () => {
  await createExportRun('guide', 'Guide')
    .getState()
    .start({ ...options, format: 'gif' });
  expect(messages()).toContain('This guide has no screenshots to put in a GIF');
});
