import { copyFileSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { ApprovalService } from '../src/main/approval';
import { DB_FILE, type Db, nowIso, openDatabase, transaction } from '../src/main/db/database';
import { GuideRepo } from '../src/main/db/guides';
import { migrate } from '../src/main/db/migrations';
import { TextReplacer } from '../src/main/db/replace';
import { StepRepo } from '../src/main/db/steps';
import { VersionRepo } from '../src/main/db/versions';
import { compare } from './lib/compare';
import { fillLibrary } from './lib/filledLibrary';

const APPROVED = 500;

const folder = mkdtempSync(join(tmpdir(), 'dovra-bench-'));
try {
  const db = openDatabase(join(folder, DB_FILE));
  migrate(db);
  const { words } = fillLibrary(db);
  const plainFile = join(folder, 'none-approved.db');
  db.pragma('wal_checkpoint(TRUNCATE)');
  copyFileSync(db.name, plainFile);
  const plain = openDatabase(plainFile);
  measure(db, plain, words[2]);
  db.close();
  plain.close();
} finally {
  rmSync(folder, { recursive: true });
}

/** The services as a start leaves them, with empty caches. */
function started(db: Db) {
  const guides = new GuideRepo(db);
  const steps = new StepRepo(db);
  const versions = new VersionRepo(db, guides, steps);
  const approvals = new ApprovalService({
    guides,
    steps,
    versions,
    userName: () => 'Ann',
    now: nowIso,
    contentContext: () => [],
    scanned: async () => {},
  });
  const list = () => guides.list().map((guide) => approvals.decorate(guide));
  return { approvals, list, replacer: new TextReplacer(db, guides, steps, versions) };
}

function measure(db: Db, plain: Db, word: string): void {
  const { approvals, list, replacer } = started(db);
  const input = { revision: '1.0', change: '', date: '2026-03-02', requestDate: '' };
  transaction(db, () => {
    for (const { id } of list().slice(0, APPROVED)) approvals.approve(id, input);
  });
  db.pragma('wal_checkpoint(TRUNCATE)');

  const find = () => replacer.find({ find: word, matchCase: false, wholeWord: false }, { kind: 'all' }, 'x');
  const re = new RegExp(word, 'iu');
  const scans = [
    'SELECT title, description FROM guides',
    'SELECT title, description, settings, annotations FROM steps WHERE deleted_at IS NULL',
  ].map((sql) => db.prepare<[], string[]>(sql).raw());
  compare(
    [
      {
        name: `Find a word in all guides (${find().total} matches)`,
        app: find,
        bare: () => scans.map((scan) => scan.all().filter((row) => row.some((text) => re.test(text)))),
      },
      { name: `List with ${APPROVED} approved guides`, app: list, bare: started(plain).list },
      { name: 'The same, the first time', app: () => started(db).list(), bare: () => started(plain).list() },
    ],
    () => {},
  );
}
