import { setImmediate } from 'node:timers/promises';
import type { Db } from '../db/database';
import { compactSearchIndex, updateSearchIndex, withSoundIndex } from '../db/searchIndex';
import { StepRepo } from '../db/steps';
import type { ScanService } from '.';

/** What a library holds in SQLite's own version field once its text is clean. */
const CLEAN = 2;

/** Libraries of earlier versions kept the recognised text under blurs too. It goes once, step by step. */
export async function hideOldText(db: Db, scan: ScanService): Promise<void> {
  if (db.pragma('user_version', { simple: true }) === CLEAN) return;
  const steps = new StepRepo(db);
  const ids = db
    .prepare(`SELECT id FROM steps WHERE ocr_text <> '' AND annotations LIKE '%"blur"%'`)
    .pluck()
    .all() as string[];
  for (const id of ids) {
    // The person may already be at work.
    await setImmediate();
    const step = steps.get(id);
    if (step?.ocrText) scan.hideText(step);
  }
  if (ids.length > 0) wipeRemains(db);
  db.pragma(`user_version = ${CLEAN}`);
}

/** Those versions also left what they replaced or deleted in the index and in the free room of the file. */
function wipeRemains(db: Db): void {
  withSoundIndex(db, () => {
    updateSearchIndex(db);
    compactSearchIndex(db);
  });
  try {
    db.exec('VACUUM');
  } finally {
    // The log has grown to the size of the library, or until the disk was full.
    db.pragma('wal_checkpoint(TRUNCATE)');
  }
}
