import { join } from 'node:path';
import type { AppWindow } from '@platform';
import { expect, test, vi } from 'vitest';
import { GuideRepo } from '../db/guides';
import { StepRepo } from '../db/steps';
import { testLibrary } from '../db/testLibrary';
import { GuideFiles } from '../library/files';
import type { ScanService } from '../scan';
import { picture } from '../service/testService';
import { SettingsStore } from '../settings';
import { CaptureController } from './controller';

test('without the capture module every way to capture says so, and the main window is there', async () => {
  const { db, dataDir } = testLibrary();
  const unavailable = 'Native capture module unavailable: no display';
  const window = {
    isVisible: () => true,
    isMinimized: () => false,
    minimize() {},
    show: vi.fn(),
    focus() {},
  };
  const controller = new CaptureController({
    native() {
      throw new Error(unavailable);
    },
    steps: new StepRepo(db),
    files: new GuideFiles(join(dataDir, 'guides')),
    settings: new SettingsStore(join(dataDir, 'settings.json')),
    mainWindow: () => window as unknown as AppWindow,
    broadcast() {},
    libraryChanged() {},
    scan: {} as ScanService,
    beforeStart() {},
  });
  const { capture } = controller.api();
  for (const attempt of [
    () => capture.start('guide', { area: 'screen', region: null }),
    () => capture.pickRegion(),
    () => controller.captureImage(),
    () => controller.captureImage(),
  ]) {
    await expect(attempt()).rejects.toThrow(unavailable);
  }
  expect(window.show).toHaveBeenCalledTimes(3);
  expect(controller.state.status).toBe('idle');
  expect(capture.finish()).toBeUndefined();
});

test('a single screenshot is queued for its scan', async () => {
  const { db, dataDir } = testLibrary();
  const steps = new StepRepo(db);
  const enqueue = vi.fn();
  const controller = new CaptureController({
    native: vi.fn(),
    steps,
    files: new GuideFiles(join(dataDir, 'guides')),
    settings: new SettingsStore(join(dataDir, 'settings.json')),
    mainWindow: () => null,
    broadcast() {},
    libraryChanged() {},
    scan: { enqueue } as unknown as ScanService,
    beforeStart() {},
  });
  vi.spyOn(controller, 'captureImage').mockResolvedValue(picture());
  const step = await controller.api().capture.screenshotStep(new GuideRepo(db).create().id, null);
  expect(enqueue).toHaveBeenCalledExactlyOnceWith(step!.id, true);
});
