import { isDeepStrictEqual } from 'node:util';
import type { Step } from '@shared/records';
import type { TreeItem } from '@shared/steptree';
import { decidesNothing } from './blurCounts';
import { type Clock, type Db, nowIso, placeholders, transaction } from './database';
import { hiddenOn, withBlursOf, withHidden } from './hidden';
import { insertRow } from './insertRow';
import { type Row, toStep } from './rows';
import { STEP_COLUMNS, type StepFields, toColumns } from './stepColumns';

/** Reading and writing the rows of the steps table, one thing at a time. */
export class StepTable {
  constructor(
    readonly db: Db,
    readonly clock: Clock = nowIso,
  ) {}

  /** By order index: `flattenSteps` gives the outline order. */
  list(guideId: string): Step[] {
    return this.select('guide_id = ? AND deleted_at IS NULL ORDER BY order_index, created_at', guideId);
  }

  listTrash(guideId: string): Step[] {
    return this.select(
      'guide_id = ? AND deleted_at IS NOT NULL ORDER BY deleted_at DESC, order_index',
      guideId,
    );
  }

  /** Live and trashed steps alike, in an order that depends only on what is stored. */
  listAll(guideId: string): Step[] {
    return this.select('guide_id = ? ORDER BY order_index, created_at, id', guideId);
  }

  get(id: string): Step | null {
    return this.select('id = ?', id)[0] ?? null;
  }

  require(id: string): Step {
    const step = this.get(id);
    if (!step) throw new Error(`Step not found: ${id}`);
    return step;
  }

  /** Gives a step that is written next a row, unless it has one. Answers whether it is new. */
  addBlank(id: string, guideId: string): boolean {
    const time = this.clock();
    const insert = this.db.prepare(
      `INSERT INTO steps (id, guide_id, order_index, created_at, updated_at) VALUES (?, ?, 0, ?, ?)
       ON CONFLICT (id) DO NOTHING`,
    );
    return insert.run(id, guideId, time, time).changes > 0;
  }

  private select(condition: string, value: string): Step[] {
    const rows = this.db.prepare(`SELECT ${STEP_COLUMNS} FROM steps WHERE ${condition}`).all(value);
    return (rows as Row[]).map(toStep);
  }

  /** The live steps of the guide, in `list` order. */
  treeItems(guideId: string): TreeItem[] {
    return this.db
      .prepare(
        `SELECT id, parent_id AS parentId, order_index AS orderIndex FROM steps
         WHERE guide_id = ? AND deleted_at IS NULL ORDER BY order_index, created_at`,
      )
      .all(guideId) as TreeItem[];
  }

  /** The given steps that exist and everything nested under them, live and trashed alike. */
  withDescendants(ids: readonly string[]): string[] {
    return this.db
      .prepare(
        `WITH RECURSIVE found(id) AS (
           SELECT id FROM steps WHERE id IN (${placeholders(ids.length)})
           UNION
           SELECT steps.id FROM steps JOIN found ON steps.parent_id = found.id
         )
         SELECT id FROM found`,
      )
      .pluck()
      .all(...ids) as string[];
  }

  guideIdsOf(ids: readonly string[]): string[] {
    return this.db
      .prepare(`SELECT DISTINCT guide_id FROM steps WHERE id IN (${placeholders(ids.length)})`)
      .pluck()
      .all(...ids) as string[];
  }

  /** The one guide that holds all these steps. */
  guideOf(ids: readonly string[]): string {
    const [guideId, ...others] = this.guideIdsOf(ids);
    if (!guideId) throw new Error('No steps given');
    if (others.length > 0) throw new Error('Steps must belong to one guide');
    return guideId;
  }

  requireGuide(guideId: string): void {
    const guide = this.db.prepare('SELECT 1 FROM guides WHERE id = ?').get(guideId);
    if (!guide) throw new Error(`Guide not found: ${guideId}`);
  }

  touchGuides(guideIds: readonly string[]): void {
    this.db
      .prepare(`UPDATE guides SET updated_at = ? WHERE id IN (${placeholders(guideIds.length)})`)
      .run(this.clock(), ...guideIds);
  }

  /** The new step comes behind all others of the guide, the trashed ones included. */
  protected insert(id: string, guideId: string, fields: Partial<StepFields>): void {
    const orderIndex = this.db
      .prepare('SELECT coalesce(max(order_index) + 1, 0) FROM steps WHERE guide_id = ?')
      .pluck()
      .get(guideId) as number;
    const now = this.clock();
    const row = {
      ...toColumns({ ...withHidden(this.db, { id, guideId }, fields, decidesNothing), orderIndex }),
      id,
      guide_id: guideId,
      created_at: now,
      updated_at: now,
    };
    insertRow(this.db, 'steps', row);
  }

  /**
   * Sets the given fields and the step's change time, and nothing of the guide. Blurs that the marks leave out stay,
   * unless the writer `decides` about them.
   */
  write(id: string, fields: Partial<StepFields>, now = this.clock(), decides = decidesNothing): void {
    transaction(this.db, () => {
      const isPicture = fields.annotations || fields.imagePath !== undefined || fields.ocrWords;
      const step = isPicture && this.get(id);
      const row = toColumns(step ? withHidden(this.db, step, fields, decides) : fields);
      const changes = Object.keys(row).map((column) => `${column} = @${column}`);
      this.db
        .prepare(`UPDATE steps SET ${[...changes, 'updated_at = @now'].join(', ')} WHERE id = @id`)
        .run({ ...row, id, now });
    });
  }

  /** Has the step show all blurs that its picture has by now. Returns whether that changed anything. */
  showBlurs(id: string): boolean {
    const { imagePath, annotations } = this.require(id);
    const known = imagePath ? hiddenOn(this.db, id, imagePath) : null;
    const marks = known ? withBlursOf(known, annotations) : annotations;
    const isChanged = !isDeepStrictEqual(marks, annotations);
    if (isChanged) this.write(id, { annotations: marks });
    return isChanged;
  }
}
