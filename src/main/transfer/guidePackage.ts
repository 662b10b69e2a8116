import { hiddenAreas } from '@shared/annotations/hiddenAreas';
import type { OcrLine } from '@shared/capture';
import { groupBy } from '@shared/groupBy';
import { listOrEmpty, parseJson } from '@shared/json';
import type { ImportSource } from '@shared/transfer';
import type { GuidePackage, PackageStep } from '@shared/transfer/package/guidePackage';
import type { Db } from '../db/database';
import { type HiddenOn, hiddenIn, hidesAny, isOrigin } from '../db/hidden';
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
  return { guide: { ...guide, folderPath: folderPath(db, folderId) }, ...withHidden(db, guideId, steps) };
}

/** With what the marks of the steps do not tell of their present and earlier pictures. */
function withHidden(db: Db, guideId: string, rows: Row[]): Pick<GuidePackage, 'steps' | 'hidden'> {
  const steps = rows.map(toPackageStep);
  // Earlier libraries did not keep it.
  const isKept = db.prepare("SELECT 1 FROM sqlite_schema WHERE name = 'hidden'").get();
  const known = isKept ? hiddenIn(db, guideId) : [];
  const hiding = hidingOrigins(db, known, steps);
  const byStep = groupBy(
    known.map((on) => (hiding.has(on.picture) ? { ...on, cropped: true } : on)),
    ({ stepId }) => stepId,
  );
  const live = steps.map((step) => {
    const isOnStep = ({ picture }: HiddenOn) => [step.imagePath, step.originalImagePath].includes(picture);
    const hidden = (byStep.get(step.id) ?? [])
      .filter((on) => on.picture !== step.imagePath || on.uncovered.length > 0 || on.turned || on.retaken)
      // Earlier versions read only the first two.
      .toSorted((a, b) => Number(isOnStep(b)) - Number(isOnStep(a)))
      .map(({ guideId, stepId, ...on }) => on);
    byStep.delete(step.id);
    return hidden.length > 0 ? { ...step, hidden } : step;
  });
  const gone = [...byStep.values()].flat().map(({ guideId, ...on }) => on);
  return { steps: live, ...(gone.length > 0 && { hidden: gone }) };
}

/**
 * The guides that copied steps came from and that hide something which these steps do not show. A copy may have lost the
 * picture only after that was hidden, and so has noted nothing.
 */
export function hidingOrigins(
  db: Db,
  known: readonly HiddenOn[],
  steps: readonly PackageStep[],
): Set<string> {
  const shown = new Set(steps.map(({ imagePath }) => imagePath));
  const isHiding = (on: HiddenOn) => !isOrigin(on) && hidesAny(on) && !shown.has(on.picture);
  const origins = new Set(known.filter(isOrigin).map(({ picture }) => picture));
  return new Set([...origins].filter((origin) => hiddenIn(db, origin).some(isHiding)));
}

/** Whether a picture that the guide shows or has shown holds more than can be seen now. */
export function hidesAnything({ steps, hidden = [] }: GuidePackage): boolean {
  const shown = new Set(steps.map((step) => step.imagePath));
  const earlier = [...hidden, ...steps.flatMap((step) => step.hidden ?? [])];
  return (
    steps.some((step) => hiddenAreas(step).length > 0) ||
    earlier.some((on) => !isOrigin(on) && !shown.has(on.picture) && hidesAny(on))
  );
}

/** Whether the step was copied from a guide that hides something on pictures of other steps. */
export const comesFromHiding = ({ hidden = [] }: Pick<PackageStep, 'hidden'>): boolean =>
  hidden.some((on) => isOrigin(on) && hidesAny(on));

/** Whether the step is or was a linked copy. Earlier versions don't tell. */
export const wasLinked = ({ hidden = [] }: Pick<PackageStep, 'hidden'>): boolean =>
  hidden.some(({ copyOf }) => copyOf);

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
