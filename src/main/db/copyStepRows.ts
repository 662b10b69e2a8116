import type { Branch } from '@shared/records';
import type { Db } from './database';
import { stepSettings } from './rows';

/** What a copy takes over as stored. Word boxes are left out: they are recognised again when first asked for. */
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
].join(', ');

/** The new id of each copied step, by its old id, in the order of the copies. */
export type StepCopies = Map<string, string>;

/** Copies step rows into a guide; a step whose parent is not copied goes to the top level. Needs a transaction. */
export function copyStepRows(db: Db, copies: StepCopies, guideId: string, time: string): void {
  // A step may come before its parent.
  db.pragma('defer_foreign_keys = ON');
  const parentOf = db.prepare('SELECT parent_id FROM steps WHERE id = ?').pluck();
  const copy = db.prepare(
    `INSERT INTO steps (id, guide_id, parent_id, created_at, updated_at, ${COPIED})
     SELECT ?, ?, ?, ?, ?, ${COPIED} FROM steps WHERE id = ?`,
  );
  for (const [id, copyId] of copies) {
    const parent = copies.get(parentOf.get(id) as string) ?? null;
    copy.run(copyId, guideId, parent, time, time, id);
  }
}

/** Points the choices of the copies that lead to a copied step at that step's copy. */
export function retargetChoices(db: Db, copies: StepCopies): void {
  const read = db.prepare('SELECT settings FROM steps WHERE id = ?').pluck();
  const write = db.prepare('UPDATE steps SET settings = ? WHERE id = ?');
  for (const id of copies.values()) {
    const settings = stepSettings(read.get(id));
    const branches = settings.branches.map(
      (branch): Branch => ({ ...branch, target: copies.get(branch.target) ?? branch.target }),
    );
    if (branches.some((branch, place) => branch.target !== settings.branches[place]?.target)) {
      write.run(JSON.stringify({ ...settings, branches }), id);
    }
  }
}
