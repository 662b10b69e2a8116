import { normalizeTextBlocks } from '@shared/defaults';
import { htmlToText } from '@shared/export/richtext';
import { listOrEmpty, objectOrNull, parseJson, textOr } from '@shared/json';
import { type Db, transaction } from './database';
import type { Row } from './rows';

/** How the records of one table get into their full-text table. */
interface Indexed {
  kind: 'guide' | 'step';
  source: string;
  table: string;
  idColumn: string;
  /** What goes into the full-text row, by column. */
  texts: (row: Row) => Record<string, string>;
}

const GUIDES: Indexed = {
  kind: 'guide',
  source: 'guides',
  table: 'search_guides',
  idColumn: 'guide_id',
  texts: (row) => ({
    title: textOr(row.title, ''),
    body: lines(row.description, listOrEmpty(parseJson(row.tags)).join(' ')),
    guide_id: textOr(row.id, ''),
  }),
};

const STEPS: Indexed = {
  kind: 'step',
  source: 'steps',
  table: 'search_steps',
  idColumn: 'step_id',
  texts: (row) => ({
    title: textOr(row.title, ''),
    body: lines(row.description, blockText(row.settings)),
    screen: textOr(row.ocr_text, ''),
    step_id: textOr(row.id, ''),
    guide_id: textOr(row.guide_id, ''),
  }),
};

/** The words of a step's callouts. */
export function blockText(settings: unknown): string {
  return normalizeTextBlocks(objectOrNull(parseJson(settings))?.textBlocks)
    .map((callout) => `${callout.title} ${htmlToText(callout.description)}`)
    .join('\n');
}

function lines(description: unknown, more: string): string {
  return [htmlToText(textOr(description, '')), more].filter((text) => text).join('\n');
}

/** Brings the full-text tables up to date: a record is due when its change time is not the indexed one. */
export function updateSearchIndex(db: Db): void {
  transaction(db, () => {
    for (const indexed of [GUIDES, STEPS]) {
      removeDeleted(db, indexed);
      indexChanged(db, indexed);
    }
  });
}

/** Empties a damaged index; the next update fills it again. */
export function resetSearchIndex(db: Db): void {
  transaction(db, () => {
    for (const { table } of [GUIDES, STEPS]) {
      // Only a sound index can be emptied.
      db.exec(`INSERT INTO ${table} (${table}) VALUES ('rebuild'); DELETE FROM ${table}`);
    }
    db.exec('DELETE FROM search_meta');
  });
}

function removeDeleted(db: Db, { kind, source, table, idColumn }: Indexed): void {
  const deleted = db
    .prepare(`SELECT id, row FROM search_meta WHERE kind = ? AND id NOT IN (SELECT id FROM ${source})`)
    .all(kind) as Row[];
  const forget = db.prepare('DELETE FROM search_meta WHERE id = ?');
  const remove = textRemover(db, table, idColumn);
  for (const record of deleted) {
    remove(record);
    forget.run(record.id);
  }
}

function indexChanged(db: Db, { kind, source, table, idColumn, texts }: Indexed): void {
  const changed = db
    .prepare(
      `SELECT item.id, known.id IS NOT NULL AS known, known.row
       FROM ${source} AS item LEFT JOIN search_meta AS known ON known.id = item.id
       WHERE known.updated_at IS NOT item.updated_at`,
    )
    .all() as Row[];
  if (changed.length === 0) return;
  const read = db.prepare(`SELECT * FROM ${source} WHERE id = ?`);
  const remember = db.prepare(
    'INSERT OR REPLACE INTO search_meta (id, kind, updated_at, row) VALUES (?, ?, ?, ?)',
  );
  const remove = textRemover(db, table, idColumn);
  const columns = Object.keys(texts({}));
  const add = db.prepare(
    `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map((column) => `@${column}`).join(', ')})`,
  );
  for (const record of changed) {
    if (record.known) remove(record);
    const row = read.get(record.id) as Row;
    remember.run(row.id, kind, row.updated_at, add.run(texts(row)).lastInsertRowid);
  }
}

/** Records indexed by the first versions have no row number: their text is found by a scan of the table. */
function textRemover(db: Db, table: string, idColumn: string): (record: Row) => void {
  const byRow = db.prepare(`DELETE FROM ${table} WHERE rowid = ?`);
  const byId = db.prepare(`DELETE FROM ${table} WHERE ${idColumn} = ?`);
  return ({ id, row }) => (row === null ? byId.run(id) : byRow.run(row));
}
