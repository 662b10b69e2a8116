import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import type { ServedApi } from '@shared/api';
import type { OcrLine } from '@shared/capture';
import { ChosenFiles, ChosenFolders } from '../allowLists';
import { createCloudApi } from '../cloud';
import type { Db } from '../db/database';
import { GuideRepo } from '../db/guides';
import { StepRepo } from '../db/steps';
import { testLibrary } from '../db/testLibrary';
import { GuideFiles } from '../library/files';
import type { PictureIo } from '../library/pictureIo';
import { SharedSteps } from '../library/sharedSteps';
import { ScanService } from '../scan';
import { SettingsStore } from '../settings';
import { createTransferApi } from '../transfer';
import { createService, type ServiceUses } from '.';

/** A picture of one pixel; `mark` tells it from others. */
export function picture(mark = 0): Uint8Array {
  const png =
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
  return Buffer.concat([Buffer.from(png, 'base64'), Buffer.from([mark])]);
}

/** A line of text as recognition answers it, ten pixels a character. */
export function line(text: string, y = 0): OcrLine {
  let x = 0;
  const words = text.split(' ').map((word) => {
    const box = { text: word, x, y, width: word.length * 10, height: 20 };
    x += box.width + 10;
    return box;
  });
  return { text, words };
}

export interface TestService {
  api: ServedApi;
  db: Db;
  files: GuideFiles;
  scan: ScanService;
  /** What the person's dialogs, clipboard and screen give. */
  given: { picked: Uint8Array[]; clipboard: Uint8Array | null; screenshot: Uint8Array | null };
  /** The text that recognition finds in every picture but a damaged one, a line below the other, and how many turns it takes. */
  screen: { text: string; turns?: number; damaged?: string | null };
  saved: string[];
  /** How often pages were told of a change since the last call. */
  changes(): number;
  filesOf(guideId: string): string[];
}

/** The operations over a real library; only what needs a desktop is given by the test. */
export function testService(cloud = createCloudApi({} as never), folder?: string): TestService {
  const { db, dataDir } = testLibrary(folder);
  const files = new GuideFiles(join(dataDir, 'guides'));
  const steps = new StepRepo(db);
  const settings = new SettingsStore(join(dataDir, 'settings.json'));
  const given: TestService['given'] = { picked: [], clipboard: null, screenshot: null };
  const screen: TestService['screen'] = { text: '' };
  const saved: string[] = [];
  let changes = 0;

  const shared = new SharedSteps(db, new GuideRepo(db), steps, files);
  const scan = new ScanService({
    async recognize(path) {
      const { text, turns = 1, damaged } = screen;
      if (damaged && path.endsWith(damaged)) throw new Error('damaged');
      for (let turn = 0; turn < turns; turn++) await setImmediate();
      const lines = text.split('\n').map((row, place) => line(row, place * 100));
      return { lines, width: 2000, height: 1000 };
    },
    steps,
    files,
    pendingFile: join(dataDir, 'pending-scans.json'),
    settings: () => settings.get(),
    changed() {},
    followSets: () => void shared.sync(),
  });
  const io: PictureIo = {
    pickImages: async () => given.picked,
    clipboardImage: async () => given.clipboard,
    copyImageFile: async () => {},
    saveImageFile: async (_path, name) => saved.push(name) > 0,
    screenshot: async () => given.screenshot,
  };
  const uses: Partial<ServiceUses> = {
    ...createTransferApi({ pickedFiles: new ChosenFiles(), io: {} } as never),
    db,
    files,
    shared,
    settings,
    scan,
    io,
    onLibraryChanged: () => {
      changes++;
    },
    onSettingsChanged() {},
    onStepUpdated() {},
    onWaiting() {},
    exportIo: { assertTarget: (folder) => new ChosenFolders().assert(folder) } as ServiceUses['exportIo'],
    cloud,
  };
  return {
    api: createService(uses as ServiceUses),
    db,
    files,
    scan,
    given,
    screen,
    saved,
    changes: () => {
      const count = changes;
      changes = 0;
      return count;
    },
    filesOf: (guideId) => (existsSync(files.dirFor(guideId)) ? readdirSync(files.dirFor(guideId)) : []),
  };
}
