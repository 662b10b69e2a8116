import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { ServedApi } from '@shared/api';
import { ChosenFiles } from '../allowLists';
import type { Db } from '../db/database';
import { GuideRepo } from '../db/guides';
import { StepRepo } from '../db/steps';
import { testFolder, testLibrary } from '../db/testLibrary';
import { VersionRepo } from '../db/versions';
import { GuideFiles } from '../library/files';
import { transferOperations } from './transferOperations';

/** Guides carried in and out of a real library; only the dialogs are answered by the test. */
export class TestTransfer {
  readonly db: Db;
  /** Where every guide has a folder for its pictures. */
  readonly pictures: string;
  readonly files: GuideFiles;
  readonly guides: GuideRepo;
  readonly steps: StepRepo;
  readonly versions: VersionRepo;
  readonly api: ServedApi['transfer'];
  /** Where shared guides go; null cancels. */
  folder: string | null = testFolder();
  readonly folgeFolder = testFolder();
  readonly picked = new ChosenFiles();
  /** How often pages were told of new guides. */
  changes = 0;

  constructor({ db, dataDir } = testLibrary()) {
    this.db = db;
    this.pictures = join(dataDir, 'guides');
    this.files = new GuideFiles(this.pictures);
    this.guides = new GuideRepo(db);
    this.steps = new StepRepo(db);
    this.versions = new VersionRepo(db, this.guides, this.steps);
    this.api = transferOperations({
      db,
      files: this.files,
      versions: this.versions,
      folgeFolder: this.folgeFolder,
      version: '1.2.3',
      pickedFiles: this.picked,
      scan: { scanned: async () => {} },
      changed: () => {
        this.changes += 1;
      },
      io: {
        chooseFolder: async () => this.folder,
        chooseImportFiles: async () => null,
        chooseDocument: async () => null,
      },
    });
  }

  /** Hands a file over as the person does by picking it. */
  pick(path: string): string {
    this.picked.allow(path);
    return path;
  }

  picturesOf(guideId: string): string[] {
    const folder = this.files.dirFor(guideId);
    return existsSync(folder) ? readdirSync(folder).sort() : [];
  }
}
