import { join } from 'node:path';
import { expect } from 'vitest';
import { testFolder, testLibrary } from '../../../src/main/db/testLibrary';
import { writeBackup } from '../../../src/main/transfer/backup/backupFile';
import { applyPendingRestore, requestRestore } from '../../../src/main/transfer/backup/fullRestore';
import { TestTransfer } from '../../../src/main/transfer/testTransfer';
import type { CloudStandIn } from '.';
import { TestComputer } from './testComputer';

/** A computer on which a backup can take the place of the library. */
export class TestInstallation {
  computer: TestComputer;
  readonly userData = testFolder();
  readonly dataDir = join(this.userData, 'data');

  constructor(private readonly service: CloudStandIn) {
    this.computer = this.open();
  }

  private open(): TestComputer {
    return new TestComputer(this.service, new TestTransfer(testLibrary(this.dataDir)));
  }

  /** Answers its path. */
  async backUp(): Promise<string> {
    const path = join(this.userData, `${crypto.randomUUID()}.dovra-backup`);
    const source = { dataDir: this.dataDir, userData: this.userData, version: '1' };
    await writeBackup(path, source, { createdAt: '', auto: false });
    return path;
  }

  /** `beforeStart` runs between the restore and the next start. */
  async restore(path: string, beforeStart = () => {}): Promise<void> {
    this.computer.library.db.close();
    requestRestore(this.userData, path);
    expect((await applyPendingRestore(this.userData, this.dataDir)).failure).toBeNull();
    beforeStart();
    this.computer = this.open();
  }
}
