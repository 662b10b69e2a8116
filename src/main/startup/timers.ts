import type { Db } from '../db/database';
import type { ScanService } from '../scan';
import type { Sync } from '../sync';
import type { BackupService } from '../transfer/backup/backupService';

const SECOND = 1000;
const MINUTE = 60 * SECOND;

/** Soon after the start for the first time, then in step with a clock that runs from the start too. */
function repeat(work: () => void, firstAfter: number, every: number): void {
  setTimeout(work, firstAfter);
  setInterval(work, every);
}

/** Each tick only works when its setting is on. */
export function startTimers(db: Db, sync: Sync, backups: BackupService, scan: ScanService): void {
  /** The library closes some time before the application has ended. */
  const whileOpen = (work: () => void) => () => {
    if (db.open) work();
  };
  setTimeout(
    whileOpen(() => scan.resume()),
    5 * SECOND,
  );
  if (process.env.VANTORELLE_NO_AUTOSYNC !== '1')
    repeat(
      whileOpen(() => sync.tick()),
      20 * SECOND,
      2 * MINUTE,
    );
  repeat(
    whileOpen(() => backups.tick()),
    2 * MINUTE,
    10 * MINUTE,
  );
}
