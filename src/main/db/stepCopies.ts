import { extname } from 'node:path';
import { parseJson } from '@shared/json';
import type { Step } from '@shared/records';
import type { StepCopies } from '@shared/stepLinks';
import { selectionRoots, subtree } from '@shared/steptree';
import { copyPlaceholders } from './copyPlaceholders';
import { copyStepRows, retargetLinks, uuidFrom } from './copyStepRows';
import { transaction } from './database';
import { renameHidden } from './hidden';
import { guideSettings } from './rows';
import type { StepMove, StepRepo } from './steps';

/** A picture file that has to be copied between the folders of two guides. */
interface FileCopy {
  fromGuideId: string;
  toGuideId: string;
  file: string;
  /** Its name in the target's folder. */
  newName: string;
}

export interface StepImportResult {
  created: string[];
  files: FileCopy[];
}

/** Each copy follows its original and shares its picture files, which are never written to again. */
export function duplicateSteps(steps: StepRepo, ids: readonly string[]): string[] {
  if (ids.length === 0) return [];
  const guideId = steps.guideOf(ids);
  return transaction(steps.db, () => {
    const items = steps.treeItems(guideId);
    const roots = selectionRoots(items, ids);
    const blocks = roots.map((root) => [...subtree(items, root)]);
    const copies = copyStepRows(steps.db, blocks.flat(), guideId, steps.clock());
    for (const block of blocks) retargetLinks(steps.db, new Map(block.map((id) => [id, copies.get(id)!])));
    unlinkParts(steps, copies, guideId, guideId);
    const moves = roots.map(
      (root): StepMove => ({ ids: [copies.get(root)!], target: { kind: 'after', id: root } }),
    );
    if (moves.length > 0) steps.moveInTurn(guideId, moves);
    return [...copies.values()];
  });
}

export function importSteps(
  steps: StepRepo,
  ids: readonly string[],
  toGuideId: string,
  after: string | null,
): StepImportResult {
  if (ids.length === 0) return { created: [], files: [] };
  const fromGuideId = steps.guideOf(ids);
  if (fromGuideId === toGuideId) throw new Error('Use duplicate to copy steps within a guide');
  steps.requireGuide(toGuideId);
  return transaction(steps.db, () => {
    const items = steps.treeItems(fromGuideId);
    const roots = selectionRoots(items, ids);
    const blocks = roots.flatMap((root) => [...subtree(items, root)]);
    const copies = copyStepRows(steps.db, blocks, toGuideId, steps.clock());
    copyPlaceholders(
      steps,
      blocks.map((id) => steps.require(id)),
      toGuideId,
    );
    retargetLinks(steps.db, copies);
    const created = [...copies.values()];
    unlinkParts(steps, copies, fromGuideId, toGuideId);
    let anchor = after;
    const moves = roots.map((root): StepMove => {
      const target = anchor ? ({ kind: 'after', id: anchor } as const) : ({ kind: 'end' } as const);
      anchor = copies.get(root)!;
      return { ids: [anchor], target };
    });
    if (moves.length > 0) steps.moveInTurn(toGuideId, moves);
    const files = [...takeFiles(steps, fromGuideId, created)].map(([file, newName]) => ({
      fromGuideId,
      toGuideId,
      file,
      newName,
    }));
    return { created, files };
  });
}

/**
 * Some steps of a linked copy alone become ordinary ones, or the next change of the set would add the others. So do all
 * within a set, for a set never contains another.
 */
function unlinkParts(steps: StepRepo, copies: StepCopies, from: string, to: string): void {
  const guide = steps.db.prepare('SELECT settings FROM guides WHERE id = ?').pluck().get(to);
  const { reusable } = guideSettings(parseJson(guide));
  const others = steps.list(from).filter(({ id }) => !copies.has(id));
  const parted = new Set(others.map(insertIdOf));
  for (const [id, copyId] of copies) {
    const insertId = insertIdOf(steps.require(id));
    if (!insertId || !(reusable || parted.has(insertId))) continue;
    const { settings, updatedAt } = steps.require(copyId);
    steps.write(copyId, { settings: { ...settings, sharedFrom: null } }, updatedAt);
  }
}

const insertIdOf = ({ settings }: Step) => settings.sharedFrom?.insertId;

/** Those of pictures with burned-in blurs are made of digests. */
const UNIQUE_NAME = /^([\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}|[\da-f]{32}-[\da-f]{32})\.\w+$/;

/**
 * What a picture is called in another guide. A name that came with an imported guide, such as "1.png", can stand for another
 * picture there, so it is replaced, every time by the same one.
 */
export const nameElsewhere = (guideId: string, file: string): string =>
  UNIQUE_NAME.test(file) ? file : uuidFrom(`${guideId} ${file}`) + extname(file);

/** The files that the steps name, each with its name in their new guide. */
function takeFiles(steps: StepRepo, from: string, ids: readonly string[]): Map<string, string> {
  const names = new Map<string, string>();
  const take = <T extends string | null>(file: T): T => {
    if (!file) return file;
    const name = nameElsewhere(from, file);
    names.set(file, name);
    return name as T;
  };
  for (const id of ids) {
    const step = steps.require(id);
    for (const file of [step.imagePath, step.originalImagePath])
      if (file && take(file) !== file) renameHidden(steps.db, id, file, take(file));
    const renamed: Partial<Step> = {
      imagePath: take(step.imagePath),
      originalImagePath: take(step.originalImagePath),
      annotations: step.annotations.map((mark) =>
        mark?.kind === 'image' ? { ...mark, file: take(mark.file) } : mark,
      ),
    };
    steps.write(id, { ...renamed, ocrText: step.ocrText, ocrWords: steps.ocrWords(id) }, step.updatedAt);
  }
  return names;
}
