import { randomUUID } from 'node:crypto';
import type { Annotation, ImageEdits } from '@shared/annotations';
import type { Turned } from '@shared/annotations/imageTransform';
import type { OcrLine } from '@shared/capture';
import { defaultStepSettings } from '@shared/defaults';
import type { RearrangeAction, RefitEdits, StepInput, StepPatch } from '@shared/library';
import type { Placeholder, Step, StepState } from '@shared/records';
import { HIDDEN } from '@shared/sensitive/readableText';
import {
  indentSteps,
  type MoveTarget,
  moveSteps,
  outdentSteps,
  type Placement,
  shiftSteps,
  type TreeItem,
} from '@shared/steptree';
import { type Decides, decidesAll } from './blurCounts';
import { type Clock, type Db, transaction } from './database';
import { keepTurned, storedWords } from './hidden';
import type { StepFields } from './stepColumns';
import { duplicateSteps, importSteps, type StepImportResult } from './stepCopies';
import { applySnapshot, takeSnapshot, undoesBlurs } from './stepSnapshots';
import { StepTable } from './stepTable';
import { purgeSteps, restoreSteps, trashSteps, type UnusedFile, watchPictures } from './stepTrash';

export interface StepMove {
  ids: readonly string[];
  target: MoveTarget;
}

/**
 * The steps of every guide. Writing also moves the guide's change time, except in `setAnnotations`,
 * `applyScan` and `purge`.
 */
export class StepRepo extends StepTable {
  constructor(
    db: Db,
    clock?: Clock,
    /** The placeholders that every guide has. */
    readonly globalPlaceholders: () => readonly Placeholder[] = () => [],
  ) {
    super(db, clock);
    watchPictures(db);
  }

  create(guideId: string, input: StepInput): Step {
    this.requireGuide(guideId);
    const parentId = input.parentId || null;
    if (parentId && this.get(parentId)?.guideId !== guideId) {
      throw new Error('Parent step must belong to the same guide');
    }
    return transaction(this.db, () => {
      const id = randomUUID();
      this.insert(id, guideId, {
        parentId,
        title: input.title,
        description: input.description,
        status: input.status,
        imagePath: input.imagePath,
        click: input.click,
        annotations: input.annotations,
        settings: { ...defaultStepSettings, ...input.settings },
        capture: input.capture,
      });
      this.touchGuides([guideId]);
      if (input.after) this.move([id], { kind: 'after', id: input.after });
      return this.require(id);
    });
  }

  update(id: string, patch: StepPatch): Step {
    const step = this.require(id);
    return this.change(step, {
      title: patch.title,
      description: patch.description,
      status: patch.status,
      skipped: patch.skipped,
      settings: { ...step.settings, ...patch.settings },
    });
  }

  updateMany(ids: readonly string[], patch: StepPatch): void {
    transaction(this.db, () => {
      for (const id of ids) this.update(id, patch);
    });
  }

  private change(step: Step, fields: Partial<StepFields>, decides?: Decides): Step {
    return transaction(this.db, () => {
      this.write(step.id, fields, undefined, decides);
      this.touchGuides([step.guideId]);
      return this.require(step.id);
    });
  }

  move(ids: readonly string[], target: MoveTarget): void {
    if (ids.length > 0) this.moveInTurn(this.guideOf(ids), [{ ids, target }]);
  }

  /** Writes once for all moves: each of them can give every step of the guide a new place. */
  moveInTurn(guideId: string, moves: readonly StepMove[]): void {
    let items: TreeItem[] = this.treeItems(guideId);
    for (const { ids, target } of moves) {
      if (target.kind !== 'end' && this.guideOf([target.id]) !== guideId) {
        throw new Error('Target step is in another guide');
      }
      items = moveSteps(items, ids, target);
    }
    this.applyPlacements(guideId, items);
  }

  /** Whether anything moved. */
  rearrange(ids: readonly string[], action: RearrangeAction): boolean {
    if (ids.length === 0) return false;
    const guideId = this.guideOf(ids);
    const placements = rearranged(this.treeItems(guideId), ids, action);
    if (placements) this.applyPlacements(guideId, placements);
    return placements !== null;
  }

  /** Moving is no change of the steps themselves. Trashed steps keep their order, behind the live ones. */
  applyPlacements(guideId: string, placements: readonly Placement[]): void {
    transaction(this.db, () => {
      const stored = this.db
        .prepare(
          `SELECT id, parent_id AS parentId, order_index AS orderIndex, deleted_at IS NOT NULL AS trashed
           FROM steps WHERE guide_id = ? ORDER BY order_index, created_at`,
        )
        .all(guideId) as (Placement & { trashed: number })[];
      const behind = stored
        .filter((step) => step.trashed)
        .map((step, place) => ({ ...step, orderIndex: placements.length + place }));
      const before = new Map(stored.map((step) => [step.id, step]));
      // Rows are large, and writing a parent makes SQLite check all references to the step: only what changes
      // is written.
      const order = this.db.prepare('UPDATE steps SET order_index = ? WHERE id = ?');
      const nest = this.db.prepare('UPDATE steps SET parent_id = ? WHERE id = ?');
      for (const { id, parentId, orderIndex } of [...placements, ...behind]) {
        const step = before.get(id);
        if (step && step.orderIndex !== orderIndex) order.run(orderIndex, id);
        if (step && step.parentId !== parentId) nest.run(parentId, id);
      }
      this.touchGuides([guideId]);
    });
  }

  /** Answers the ids of the copies. */
  duplicate(ids: readonly string[]): string[] {
    return duplicateSteps(this, ids);
  }

  /** Copies steps of one guide into another. Their picture files are the caller's to copy. */
  importSteps(ids: readonly string[], toGuideId: string, after: string | null): StepImportResult {
    return importSteps(this, ids, toGuideId, after);
  }

  /** Puts a new picture in place. What was drawn on the old one goes; the very first picture can be restored. */
  setImage(id: string, file: string): Step {
    return this.replacePicture(this.require(id), file);
  }

  removeImage(id: string): Step {
    return this.replacePicture(this.require(id), null);
  }

  private replacePicture(step: Step, imagePath: string | null): Step {
    const originalImagePath = step.originalImagePath ?? step.imagePath;
    return this.change(step, { imagePath, originalImagePath, click: null, crop: null, annotations: [] });
  }

  restoreOriginalImage(id: string): Step {
    const step = this.require(id);
    if (!step.originalImagePath) throw new Error('This step has no original image to restore');
    return this.change(step, { imagePath: step.originalImagePath, crop: null });
  }

  /** Puts a turned or retaken picture in place, with edits that fit it. Restoring goes no further back. */
  refreshImage(id: string, file: string, edits: RefitEdits, turned: Turned | null = null): Step {
    const step = this.require(id);
    return transaction(this.db, () => {
      if (turned) keepTurned(this.db, { stepId: id, guideId: step.guideId, picture: file }, turned);
      return this.change(step, {
        imagePath: file,
        originalImagePath: null,
        annotations: edits.annotations,
        crop: edits.crop ?? null,
        click: edits.click ?? null,
        capture: edits.capture ?? null,
        ocrText: null,
        ocrWords: null,
      });
    });
  }

  setImageEdits(id: string, edits: ImageEdits, decides = decidesAll): Step {
    const { annotations, crop = null } = edits;
    return this.change(this.require(id), { annotations, crop }, decides);
  }

  setAnnotations(id: string, annotations: Annotation[]): Step {
    this.require(id);
    this.write(id, { annotations }, undefined, decidesAll);
    return this.require(id);
  }

  /** Stores recognised text and adds annotations on top. Without word boxes the stored ones stay. */
  applyScan(id: string, text: string, added: readonly Annotation[], words?: OcrLine[]): Step {
    const { annotations } = this.require(id);
    this.write(id, { ocrText: text, ocrWords: words, annotations: [...annotations, ...added] });
    return this.require(id);
  }

  /** How many live steps of the guide show one of these pictures. */
  showing(guideId: string, pictures: readonly string[]): number {
    return this.db
      .prepare(
        `SELECT count(*) FROM steps WHERE guide_id = ? AND deleted_at IS NULL
         AND image_path IN (SELECT value FROM json_each(?))`,
      )
      .pluck()
      .get(guideId, JSON.stringify(pictures)) as number;
  }

  /**
   * Steps whose text has hidden letters and no word boxes, as a blur may have gone since it was read, or that hide
   * something and were never read. Leaves out those that show one of the pictures in `except`.
   */
  partlyRead(limit: number, except: readonly string[]): string[] {
    return this.db
      .prepare(
        `SELECT id FROM steps WHERE ocr_words IS NULL AND image_path IS NOT NULL AND deleted_at IS NULL
         AND (instr(ocr_text, ?) OR ocr_text IS NULL AND instr(annotations, '"kind":"blur"'))
         AND image_path NOT IN (SELECT value FROM json_each(?)) ORDER BY created_at DESC LIMIT ?`,
      )
      .pluck()
      .all(HIDDEN, JSON.stringify(except), limit) as string[];
  }

  /** Null when the picture has yet to be recognised. */
  ocrWords(id: string): OcrLine[] | null {
    return storedWords(this.db, id);
  }

  /** Texts are left out unless asked for, so that undoing a move keeps what was typed since. */
  snapshot(guideId: string, options: { text?: boolean } = {}): StepState[] {
    return takeSnapshot(this, guideId, options.text ?? false);
  }

  applySnapshot(guideId: string, states: readonly StepState[], undoes = undoesBlurs()): void {
    applySnapshot(this, guideId, states, undoes);
  }

  /** With everything nested under them, as do `restore` and `purge`. */
  trash(ids: readonly string[]): void {
    trashSteps(this, ids);
  }

  restore(ids: readonly string[]): void {
    restoreSteps(this, ids);
  }

  /** Deletes those that are in the trash, and answers the picture files that nothing uses any more. */
  purge(ids: readonly string[]): UnusedFile[] {
    return purgeSteps(this, ids);
  }
}

function rearranged(items: TreeItem[], ids: readonly string[], action: RearrangeAction): Placement[] | null {
  if (action === 'indent') return indentSteps(items, ids);
  if (action === 'outdent') return outdentSteps(items, ids);
  return shiftSteps(items, ids, action === 'up' ? -1 : 1);
}
