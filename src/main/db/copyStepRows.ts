import { hash, randomUUID } from 'node:crypto';
import { isDeepStrictEqual } from 'node:util';
import { textOr } from '@shared/json';
import type { SharedStepLink } from '@shared/records';
import { relinkStep, type StepCopies } from '@shared/stepLinks';
import type { Db } from './database';
import { keepOn, onStep } from './hidden';
import { type Row, stepSettings } from './rows';

/** What a copy takes over as stored. Only the word boxes tell which part of the text is under a blur. */
const COPIED = [
  'order_index',
  'title',
  'description',
  'status',
  'skipped',
  'image_path',
  'original_image_path',
  'crop',
  'click',
  'annotations',
  'settings',
  'capture_meta',
  'ocr_text',
  'ocr_words',
];

/**
 * Copies step rows into a guide, which may be added afterwards. A step whose parent is not copied goes to the top level.
 * Needs a transaction.
 */
export function copyStepRows(db: Db, ids: readonly string[], guideId: string, time: string): StepCopies {
  // A step may come before its parent.
  db.pragma('defer_foreign_keys = ON');
  const { copies, insertIds } = newIds(db, ids);
  const parentOf = db.prepare('SELECT parent_id FROM steps WHERE id = ?').pluck();
  const copy = db.prepare(
    `INSERT INTO steps (id, guide_id, parent_id, created_at, updated_at, ${COPIED.join(', ')})
     SELECT ?, ?, ?, ?, ?, ${COPIED.join(', ')} FROM steps WHERE id = ?`,
  );
  const link = db.prepare(
    "UPDATE steps SET settings = json_set(settings, '$.sharedFrom.insertId', ?) WHERE id = ?",
  );
  for (const [id, copyId] of copies) {
    const parent = copies.get(parentOf.get(id) as string) ?? null;
    copy.run(copyId, guideId, parent, time, time, id);
    if (insertIds.has(id)) link.run(insertIds.get(id), copyId);
    for (const on of onStep(db, id)) keepOn(db, { ...on, stepId: copyId, guideId });
  }
  return copies;
}

/**
 * The ids that copies of these steps get. Copied steps of a reusable set are an insertion of their own: sharing its id,
 * they and their originals would be replaced as one.
 */
function newIds(db: Db, ids: readonly string[]) {
  const settingsOf = db.prepare('SELECT settings FROM steps WHERE id = ?').pluck();
  const renewed = new Map<string, string>();
  const insertIds = new Map<string, string>();
  const copies = new Map<string, string>();
  const taken = new Set<string>();
  for (const id of ids) {
    const { insertId: former, original } = stepSettings(settingsOf.get(id)).sharedFrom ?? {};
    const insertId = former && (renewed.get(former) ?? randomUUID());
    if (insertId) {
      renewed.set(former, insertId);
      insertIds.set(id, insertId);
    }
    const known = insertId && original && idInCopy({ insertId }, original.id);
    // Two steps may be the same one of the set, when one of them was restored from the trash.
    const copyId = known && !taken.has(known) ? known : randomUUID();
    taken.add(copyId);
    copies.set(id, copyId);
  }
  return { copies, insertIds };
}

/**
 * The id that a linked copy has for a step of its set, unless an earlier version made it. A step that is deleted in the
 * set and comes back is then the same in its copies again.
 */
export const idInCopy = ({ insertId }: Pick<SharedStepLink, 'insertId'>, id: string): string =>
  uuidFrom(`${insertId} ${id}`);

/** The same id for the same text. */
export const uuidFrom = (text: string): string =>
  hash('sha256', text)
    .slice(0, 32)
    .replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');

/** Points what these steps, or else the copies, say and offer of copied steps at the copies of those. */
export function retargetLinks(db: Db, copies: StepCopies, ids: Iterable<string> = copies.values()): void {
  const read = db.prepare('SELECT description, settings FROM steps WHERE id = ?');
  const write = db.prepare('UPDATE steps SET description = ?, settings = ? WHERE id = ?');
  for (const id of ids) {
    const row = read.get(id) as Row;
    const copied = { description: textOr(row.description, ''), settings: stepSettings(row.settings) };
    const step = relinkStep(copied, copies);
    if (!isDeepStrictEqual(step, copied)) write.run(step.description, JSON.stringify(step.settings), id);
  }
}
