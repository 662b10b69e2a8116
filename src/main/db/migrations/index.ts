import { type Db, transaction } from '../database';
import { initialSchema } from './001-initial-schema';
import { captureDetails } from './002-capture-details';
import { ocrWords } from './003-ocr-words';
import { searchTagsVersions } from './004-search-tags-versions';
import { docTemplates } from './005-doc-templates';
import { searchRows } from './006-search-rows';
import { guideSync } from './007-guide-sync';
import { foldersOffSites } from './008-folders-off-sites';
import { hidden } from './009-hidden';
import { searchParts } from './010-search-parts';
import { syncAccount } from './011-sync-account';
import { turnedPictures } from './012-turned-pictures';
import { croppedPictures } from './013-cropped-pictures';
import { copiedSteps } from './014-copied-steps';
import { commonRevisions } from './015-common-revisions';
import { retakenPictures } from './016-retaken-pictures';
import { linkedUncovered } from './017-linked-uncovered';
import { earlierRetaken } from './018-earlier-retaken';
import { formerCopies } from './019-former-copies';
import type { Migration } from './migration';

export const migrations: Migration[] = [
  initialSchema,
  captureDetails,
  ocrWords,
  searchTagsVersions,
  docTemplates,
  searchRows,
  guideSync,
  foldersOffSites,
  hidden,
  searchParts,
  syncAccount,
  turnedPictures,
  croppedPictures,
  copiedSteps,
  commonRevisions,
  retakenPictures,
  linkedUncovered,
  earlierRetaken,
  formerCopies,
];

/** The newest schema this application understands. */
export const LATEST_SCHEMA = Math.max(...migrations.map((migration) => migration.version));

interface MigrateOptions {
  /** Called once before an existing library changes; when it throws, nothing changes. */
  beforeUpgrade?: (from: number, to: number) => void;
}

/** The schema version of the database; 0 for a new one. */
export function currentVersion(db: Db): number {
  db.exec(`CREATE TABLE IF NOT EXISTS schema_migrations (
    version INTEGER PRIMARY KEY,
    name TEXT NOT NULL,
    applied_at TEXT NOT NULL
  )`);
  return db.prepare('SELECT coalesce(max(version), 0) FROM schema_migrations').pluck().get() as number;
}

/** Brings the schema up to date, each migration in its own transaction. Answers the versions applied. */
export function migrate(db: Db, { beforeUpgrade }: MigrateOptions = {}): number[] {
  const current = currentVersion(db);
  const pending = migrations
    .filter((migration) => migration.version > current)
    .sort((a, b) => a.version - b.version);
  const last = pending.at(-1);
  if (!last) return [];
  if (current > 0) beforeUpgrade?.(current, last.version);
  const record = db.prepare('INSERT INTO schema_migrations (version, name, applied_at) VALUES (?, ?, ?)');
  for (const { version, name, up } of pending) {
    transaction(db, () => {
      db.exec(up);
      record.run(version, name, new Date().toISOString());
    });
  }
  return pending.map((migration) => migration.version);
}
