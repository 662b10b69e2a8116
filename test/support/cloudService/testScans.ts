import { basename } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { defaultSettings } from '@shared/settings';
import { testFolder } from '../../../src/main/db/testLibrary';
import { type Recognition, ScanService } from '../../../src/main/scan';
import type { TestComputer } from './testComputer';

/** Has the computer look in retaken screenshots for what was hidden, given what each picture shows. */
export function withScans(computer: TestComputer, read: (picture: string) => Recognition): void {
  const { guides, steps, library } = computer;
  const scan = new ScanService({
    recognize: async (path) => read(basename(path)),
    steps,
    files: library.files,
    pendingFile: `${testFolder()}/pending.json`,
    settings: () => defaultSettings,
    changed() {},
    followSets() {},
  });
  computer.scanned = async () => {
    for (const { id } of guides.list()) await scan.scanned(id);
    // Sync does not wait for pictures that no step shows.
    await setTimeout(1);
  };
}
