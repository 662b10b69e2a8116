import { type Db, transaction } from './database';
import type { Row } from './rows';
import { INDEXED, type Indexed } from './searchTexts';

/** Wiping the words of more rows than this takes longer than writing a large index anew. */
const MOST_WIPED = 100;

/** Brings the full-text tables up to date with the guides and steps. */
export function updateSearchIndex(db: Db): void {
  transaction(db, () => {
    watchChanges(db);
    const due = db.prepare('SELECT DISTINCT id FROM search_due WHERE kind = ?').pluck();
    for (const indexed of INDEXED) {
      const ids = due.all(indexed.kind);
      if (ids.length > 0) indexAgain(db, indexed, ids);
    }
    db.exec('DELETE FROM search_due');
  });
}

/** Does not wait for the next search to replace what the index holds of these steps. */
export function replaceIndexedSteps(db: Db, ids: readonly string[]): void {
  const steps = INDEXED.find(({ kind }) => kind === 'step')!;
  const replace = () => {
    const known = knownIds(db, ids);
    if (known.length > 0) indexAgain(db, steps, known);
  };
  withSoundIndex(db, () => transaction(db, replace));
}

/** Runs `work` once more, on an empty index, when it finds the index damaged. */
export function withSoundIndex<T>(db: Db, work: () => T): T {
  try {
    return work();
  } catch (error) {
    if ((error as { code?: string }).code !== 'SQLITE_CORRUPT_VTAB') throw error;
    resetSearchIndex(db);
    return work();
  }
}

/** Empties a damaged index; the next update fills it again. */
function resetSearchIndex(db: Db): void {
  transaction(db, () => {
    for (const { table } of INDEXED) {
      // Only a sound index can be emptied.
      db.exec(`INSERT INTO ${table} (${table}) VALUES ('rebuild')`);
      removeRows(db, table, Infinity, () => db.exec(`DELETE FROM ${table}`));
    }
    db.exec('DELETE FROM search_meta');
    watchChanges(db);
    noteDifferences(db);
  });
}

/**
 * Comparing the records with the index reads most of the library file. So a connection does it once, and
 * from then on triggers note what changes. They are temporary: the library file itself holds none.
 */
function watchChanges(db: Db): void {
  if (db.prepare("SELECT 1 FROM temp.sqlite_schema WHERE name = 'search_due'").get()) return;
  db.exec('CREATE TEMP TABLE search_due (kind TEXT, id TEXT)');
  for (const { kind, source } of INDEXED) {
    const note = (row: 'NEW' | 'OLD') => `BEGIN INSERT INTO search_due VALUES ('${kind}', ${row}.id); END`;
    db.exec(`
      CREATE TEMP TRIGGER search_${kind}_added AFTER INSERT ON ${source} ${note('NEW')};
      CREATE TEMP TRIGGER search_${kind}_changed AFTER UPDATE OF updated_at ON ${source} ${note('NEW')};
      CREATE TEMP TRIGGER search_${kind}_deleted AFTER DELETE ON ${source} ${note('OLD')};
    `);
  }
  noteDifferences(db);
}

/** A record is due when its change time is not the indexed one, or when only the index still has it. */
function noteDifferences(db: Db): void {
  for (const { kind, source } of INDEXED) {
    db.exec(`
      INSERT INTO search_due
        SELECT '${kind}', item.id FROM ${source} AS item LEFT JOIN search_meta AS known ON known.id = item.id
        WHERE known.updated_at IS NOT item.updated_at;
      INSERT INTO search_due
        SELECT kind, id FROM search_meta WHERE kind = '${kind}' AND id NOT IN (SELECT id FROM ${source});
    `);
  }
}

function indexAgain(db: Db, { kind, source, table, idColumn, texts }: Indexed, ids: unknown[]): void {
  const columns = Object.keys(texts({}));
  const find = db.prepare('SELECT row FROM search_meta WHERE id = ?');
  const removeRow = db.prepare(`DELETE FROM ${table} WHERE rowid = ?`);
  // Records indexed by the first versions have no row number: their text is found by a scan of the table.
  const removeText = db.prepare(`DELETE FROM ${table} WHERE ${idColumn} = ?`);
  const forget = db.prepare('DELETE FROM search_meta WHERE id = ?');
  const read = db.prepare(`SELECT * FROM ${source} WHERE id = ?`);
  const add = db.prepare(
    `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map((column) => `@${column}`).join(', ')})`,
  );
  const remember = db.prepare('INSERT INTO search_meta (id, kind, updated_at, row) VALUES (?, ?, ?, ?)');

  const known = knownIds(db, ids);
  removeRows(db, table, known.length, () => {
    for (const id of known) {
      const { row } = find.get(id) as Row;
      if (row === null) removeText.run(id);
      else removeRow.run(row);
      forget.run(id);
    }
  });
  for (const id of ids) {
    const item = read.get(id) as Row | undefined;
    if (item) remember.run(id, kind, item.updated_at, add.run(texts(item)).lastInsertRowid);
  }
}

function knownIds(db: Db, ids: readonly unknown[]): unknown[] {
  const find = db.prepare('SELECT 1 FROM search_meta WHERE id = ?');
  return ids.filter((id) => find.get(id));
}

/** Left to itself, the index only marks words as removed. They may be what a blur hides now. */
function removeRows(db: Db, table: string, count: number, remove: () => void): void {
  if (count === 0) return;
  // Reading a damaged index tells that it is damaged; changing its options only fails.
  db.exec(`SELECT 1 FROM ${table} ('any') LIMIT 1`);
  const wipe = count <= MOST_WIPED;
  db.exec(`INSERT INTO ${table} (${table}, rank) VALUES ('secure-delete', ${Number(wipe)})`);
  remove();
  if (!wipe) compact(db, table);
}

function compact(db: Db, table: string): void {
  db.exec(`INSERT INTO ${table} (${table}) VALUES ('optimize')`);
}
