import { isBlur } from '@shared/annotations';
import type { OcrLine } from '@shared/capture';
import { groupBy } from '@shared/groupBy';
import { listOrEmpty, parseJson } from '@shared/json';
import type { ImportSource } from '@shared/transfer';
import type { GuidePackage, PackageStep } from '@shared/transfer/package/guidePackage';
import { counted } from '../db/blurCounts';
import type { Db } from '../db/database';
import { type HiddenOn, hiddenIn } from '../db/hidden';
import { type Row, toFolder, toGuide, toStep } from '../db/rows';
import { PlainError } from '../errors';

/** A guide ready for the importer, whoever read it. */
export interface LoadedPackage {
  /** Stays the same however often the source is read. */
  key: string;
  source: ImportSource;
  /** Empty for a library that is read in place. */
  file: string;
  /** Sanitised. */
  pkg: GuidePackage;
  /** Links a guide that comes back from a backup to its cloud guide again. */
  relink?(db: Db): void;
  /** The picture that the package calls so; null when the source has none. */
  image(name: string): Promise<Uint8Array | null>;
}

const MAX_FOLDERS = 50;

/** Enough of a step to list its guide, read in a tenth of the time. */
export const OUTLINE = 'id, parent_id, order_index, settings';

/** The guide as it is in this library, with its live steps. */
export function packageFromDb(db: Db, guideId: string, stepColumns = '*'): GuidePackage {
  const row = db.prepare('SELECT * FROM guides WHERE id = ?').get(guideId) as Row | undefined;
  if (!row) throw new PlainError('This guide no longer exists');
  const { folderId, ...guide } = toGuide(row);
  const steps = db
    .prepare(
      `SELECT ${stepColumns} FROM steps WHERE guide_id = ? AND deleted_at IS NULL
       ORDER BY order_index, created_at`,
    )
    .all(guideId) as Row[];
  return { guide: { ...guide, folderPath: folderPath(db, folderId) }, ...packSteps(db, guideId, steps) };
}

/** With what is hidden on their pictures, as far as the marks of the steps do not tell it. */
function packSteps(db: Db, guideId: string, rows: Row[]): Pick<GuidePackage, 'steps' | 'hidden'> {
  // Earlier libraries did not keep it.
  const isKept = db.prepare("SELECT 1 FROM sqlite_schema WHERE name = 'hidden'").get();
  const byStep = groupBy(isKept ? hiddenIn(db, guideId) : [], ({ stepId }) => stepId);
  const steps = rows.map(toPackageStep).map((step) => {
    const hidden = (byStep.get(step.id) ?? [])
      .filter((on) => on.picture !== step.imagePath || tellsMore(on))
      .map(({ guideId, stepId, ...on }) => on);
    byStep.delete(step.id);
    return hidden.length > 0 ? { ...step, hidden } : step;
  });
  const gone = [...byStep.values()].flat().map(({ guideId, ...on }) => on);
  return { steps, ...(gone.length > 0 && { hidden: gone }) };
}

const tellsMore = ({ blurs, uncovered, turned }: HiddenOn): boolean =>
  uncovered.length > 0 || turned !== null || blurs.some(({ changes }) => changes);

/** What a package knows of the blurs on all pictures that its steps show or have shown. */
export function hiddenInPackage({ steps, hidden: gone = [] }: GuidePackage): Omit<HiddenOn, 'guideId'>[] {
  const shown = steps.flatMap(({ id: stepId, imagePath, annotations, hidden = [] }) => {
    const others = hidden.filter(({ picture }) => picture !== imagePath).map((on) => ({ ...on, stepId }));
    if (imagePath === null) return others;
    const on = hidden.find(({ picture }) => picture === imagePath);
    const { blurs = [], uncovered = [], turned = null } = on ?? {};
    const told = new Set(blurs.map(({ id }) => id));
    const marks = annotations.filter(isBlur).filter(({ id }) => !told.has(id));
    return [{ stepId, picture: imagePath, blurs: [...blurs, ...marks], uncovered, turned }, ...others];
  });
  return [...shown, ...gone]
    .filter(({ picture }) => picture.includes('.'))
    .map((on) => ({ ...on, ...counted(on) }));
}

/** The live and the deleted steps. */
export function stepsFromDb(db: Db, guideId: string): PackageStep[] {
  const rows = db.prepare('SELECT * FROM steps WHERE guide_id = ? ORDER BY order_index, created_at');
  return (rows.all(guideId) as Row[]).map(toPackageStep);
}

function toPackageStep(row: Row): PackageStep {
  const { guideId, ...step } = toStep(row);
  const words = listOrEmpty(parseJson(row.ocr_words)) as OcrLine[];
  return { ...step, ocrWords: words.length > 0 ? words : null };
}

function folderPath(db: Db, folderId: string | null): string[] {
  const read = db.prepare('SELECT * FROM folders WHERE id = ?');
  const titles: string[] = [];
  for (let id = folderId; id !== null && titles.length < MAX_FOLDERS; ) {
    const row = read.get(id) as Row | undefined;
    if (!row) break;
    const folder = toFolder(row);
    titles.unshift(folder.title);
    id = folder.parentId;
  }
  return titles;
}
