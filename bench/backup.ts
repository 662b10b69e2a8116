import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { fileURLToPath } from 'node:url';
import { defaultBackupPreferences } from '@shared/transfer/backups';
import { DB_FILE, openDatabase } from '../src/main/db/database';
import { migrate } from '../src/main/db/migrations';
import { BackupService } from '../src/main/transfer/backup/backupService';
import { inThreads } from '../src/main/transfer/backup/backupWork';
import { applyPendingRestore } from '../src/main/transfer/backup/fullRestore';
import { printTable } from './lib/compare';
import { fillLibrary } from './lib/filledLibrary';

/** Small, so that the disk is not what is measured. */
const bytes = Buffer.alloc(5_000);

const rows: Record<string, string>[] = [];
const folder = mkdtempSync(join(tmpdir(), 'dovra-bench-'));
const dataDir = join(folder, 'data');
try {
  const db = openDatabase(join(dataDir, DB_FILE));
  migrate(db);
  fillLibrary(db);
  const steps = db.prepare('SELECT guide_id, image_path FROM steps').raw().all() as [string, string][];
  for (const [guide, picture] of steps) {
    mkdirSync(join(dataDir, 'guides', guide), { recursive: true });
    writeFileSync(join(dataDir, 'guides', guide, picture), bytes);
  }

  const backups = new BackupService({
    dataDir,
    userData: folder,
    version: '1',
    settings: () => defaultBackupPreferences,
    work: inThreads(fileURLToPath(new URL('../backup/index.js', import.meta.url))),
  });
  const { path } = await measured('Back up', () => backups.create());
  await measured('List its guides', async () => {
    for await (const _ of backups.open(path, () => false));
  });
  db.close();
  backups.scheduleRestore(path);
  await measured('Restore everything', () => applyPendingRestore(folder, dataDir));
  console.log(`${steps.length.toLocaleString('en')} steps with a picture each`);
  printTable(rows);
} finally {
  rmSync(folder, { recursive: true });
}

async function measured<T>(name: string, work: () => Promise<T>): Promise<T> {
  const delay = monitorEventLoopDelay({ resolution: 1 });
  delay.enable();
  const start = performance.now();
  const result = await work();
  const seconds = (performance.now() - start) / 1000;
  delay.disable();
  const wait = `${(delay.max / 1e6).toFixed(0)} ms`;
  rows.push({ '': name, Dovra: `${seconds.toFixed(1)} s`, 'longest pause of the core': wait });
  return result;
}
