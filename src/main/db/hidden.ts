import { type Annotation, type BlurMark, isBlur } from '@shared/annotations';
import { type Turned, turnRect } from '@shared/annotations/imageTransform';
import type { OcrLine } from '@shared/capture';
import { listOrEmpty, objectOrNull, parseJson, textOr } from '@shared/json';
import type { Step } from '@shared/records';
import { sameRect } from '@shared/rects';
import { HIDDEN, joinLines, readableText, unreadText } from '@shared/sensitive/readableText';
import type { CountedBlur, HiddenBlurs, HiddenPicture } from '@shared/transfer/package/guidePackage';
import { counted, type Decides, decidesNothing, knowsMore, merged, written } from './blurCounts';
import type { Db } from './database';
import type { Row } from './rows';
import type { StepFields } from './stepColumns';

/**
 * What is hidden belongs to the picture: it stays hidden wherever the step shows that again, until somebody removes the blur.
 * So the table `hidden` keeps every blur and every removed one for each picture that a step has shown, also of steps that are
 * gone, which a version may bring back. Whatever writes the marks or the picture of a step passes `withHidden`.
 */

/** A step and one of the pictures that it shows or has shown. */
export interface Place {
  stepId: string;
  guideId: string;
  picture: string;
}

export interface HiddenOn extends Place, HiddenPicture {}

export function hiddenOn(db: Db, stepId: string, picture: string): HiddenOn | null {
  return select(db, 'step_id = ? AND picture = ?', stepId, picture)[0] ?? null;
}

/** For every step that shows the picture or has shown it, in whatever guide. */
export const hiddenWherever = (db: Db, picture: string): HiddenOn[] => select(db, 'picture = ?', picture);

/** On every picture that the step has shown, the oldest first. */
export const onStep = (db: Db, stepId: string): HiddenOn[] => select(db, 'step_id = ?', stepId);

/** On every picture of the guide. */
export const hiddenIn = (db: Db, guideId: string): HiddenOn[] => select(db, 'guide_id = ?', guideId);

function select(db: Db, condition: string, ...values: string[]): HiddenOn[] {
  // Earlier versions also kept where copied steps came from, in rows that name a guide in place of a picture.
  const rows = db.prepare(`SELECT * FROM hidden WHERE ${condition} AND instr(picture, '.') ORDER BY rowid`);
  return (rows.all(...values) as Row[]).map((row) => withTurned(db, toHidden(row)));
}

function toHidden(row: Row): HiddenOn {
  const marks = (text: unknown) => listOrEmpty(parseJson(text)).filter(isBlur) as CountedBlur[];
  return {
    stepId: textOr(row.step_id, ''),
    guideId: textOr(row.guide_id, ''),
    picture: textOr(row.picture, ''),
    ...counted({ blurs: marks(row.blurs), uncovered: marks(row.uncovered) }),
    turned: objectOrNull(parseJson(row.turned)) as Turned | null,
  };
}

/** Whatever is hidden on the picture that this one was turned from is hidden here too. */
function withTurned(db: Db, on: HiddenOn, depth = 0): HiddenOn {
  const { turned, stepId } = on;
  const row = turned && depth < MOST_TURNS && selectRow(db).get(stepId, turned.picture);
  if (!row) return on;
  const { blurs } = withTurned(db, toHidden(row as Row), depth + 1);
  const here = blurs.map((blur) => ({ ...blur, ...turnRect(turned.turn, blur, turned.size) }));
  return { ...on, ...merged(on, { blurs: here, uncovered: [] }) };
}

/** A damaged file may name pictures in a circle. */
const MOST_TURNS = 50;

const selectRow = (db: Db) => db.prepare('SELECT * FROM hidden WHERE step_id = ? AND picture = ?');

export function keepOn(db: Db, { stepId, picture, guideId, blurs, uncovered, turned }: HiddenOn): void {
  db.prepare(
    `INSERT INTO hidden (step_id, picture, guide_id, blurs, uncovered, turned) VALUES (?, ?, ?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET guide_id = excluded.guide_id, blurs = excluded.blurs,
       uncovered = excluded.uncovered, turned = excluded.turned`,
  ).run(
    ...[stepId, picture, guideId, JSON.stringify(blurs), JSON.stringify(uncovered)],
    turned && JSON.stringify(turned),
  );
}

/** The step is to show one of its pictures turned. */
export function keepTurned(db: Db, place: Place, turned: Turned): void {
  keepOn(db, { ...place, blurs: [], uncovered: [], turned });
}

/** Adds what another copy of the guide knows of the picture, or the set that the step is a copy of. Answers whether it is news. */
export function mergeHidden(db: Db, on: HiddenOn): boolean {
  const here = hiddenOn(db, on.stepId, on.picture);
  if (here && !knowsMore(on, here)) return false;
  keepOn(db, here ? { ...on, ...merged(here, on), turned: on.turned ?? here.turned } : on);
  return true;
}

/** The other marks, and the blurs that the picture is known to have. Those that are there keep their places. */
export function withBlursOf({ blurs }: HiddenBlurs, marks: readonly Annotation[]): Annotation[] {
  const left = new Map(blurs.map(({ changes, ...blur }) => [blur.id, blur as BlurMark]));
  const shown = marks.flatMap((mark) => {
    if (!isBlur(mark)) return mark;
    const blur = left.get(mark.id) ?? [];
    left.delete(mark.id);
    return blur;
  });
  return [...shown, ...left.values()];
}

/** These marks on a picture of the step, with everything that is hidden there by now. */
export function marksWithHidden(db: Db, stepId: string, picture: string, marks: Annotation[]): Annotation[] {
  const known = hiddenOn(db, stepId, picture);
  return known ? withBlursOf(written(known, marks.filter(isBlur), decidesNothing), marks) : marks;
}

type Shown = Pick<Step, 'imagePath' | 'annotations' | 'ocrText'>;

const NOTHING: Shown = { imagePath: null, annotations: [], ocrText: null };

/** The fields to write, with the marks as they may show and without the text under them. */
export function withHidden(
  db: Db,
  { id, guideId }: Pick<Step, 'id' | 'guideId'>,
  fields: Partial<StepFields>,
  decides: Decides,
  before = NOTHING,
): Partial<StepFields> {
  const { imagePath: picture = before.imagePath } = fields;
  const isNew = picture !== before.imagePath;
  const known = picture === null ? null : hiddenOn(db, id, picture);
  // When only the picture changes, the other marks stay. The blurs belong to the earlier one.
  const given = fields.annotations ?? before.annotations.filter((mark) => !(isNew && isBlur(mark)));
  let annotations = given;
  if (picture !== null && (isNew || fields.annotations)) {
    const place = { stepId: id, guideId, picture, blurs: [], uncovered: [], turned: null };
    const on = { ...(known ?? place), ...written(known ?? place, annotations.filter(isBlur), decides) };
    annotations = withBlursOf(on, annotations);
    keepOn(db, on);
  }
  const changed = isNew || fields.annotations ? { ...fields, annotations } : fields;
  const blurs = annotations.filter(isBlur);

  if (fields.ocrWords) return { ...changed, ...readable(fields.ocrWords, blurs) };
  if (fields.ocrText !== undefined) {
    // Nothing tells which part of the text is under a blur that was not given with it.
    const isReadable = !fields.ocrText || hasAll(given, blurs);
    return isReadable ? changed : { ...changed, ocrText: unreadText(fields.ocrText) };
  }
  // Recognised text tells what to blur: that of another picture would leave secrets in sight.
  if (isNew) return { ...changed, ocrText: known ? HIDDEN : null, ocrWords: null };
  if (before.ocrText === '') return changed;

  const hidesMore = !hasAll(before.annotations, blurs);
  const isBare = before.ocrText?.includes(HIDDEN) && !hasAll(annotations, before.annotations.filter(isBlur));
  const words = hidesMore && storedWords(db, id);
  const unread = hidesMore && { ocrText: unreadText(before.ocrText), ocrWords: null };
  return { ...changed, ...(words ? readable(words, blurs) : unread), ...(isBare && { ocrWords: null }) };
}

const hasAll = (marks: readonly Annotation[], blurs: readonly BlurMark[]): boolean =>
  blurs.every((blur) => marks.some((mark) => mark?.id === blur.id && isBlur(mark) && sameRect(mark, blur)));

function readable(lines: OcrLine[], blurs: BlurMark[]): Pick<StepFields, 'ocrText' | 'ocrWords'> {
  const ocrWords = readableText(lines, blurs);
  return { ocrText: joinLines(ocrWords), ocrWords };
}

/**
 * Notes from now on which steps keep no text under their blurs. Returns what hands over their ids: the search index has
 * to follow, and where no words are left, the picture has to be read again. The trigger is temporary, as a library file
 * may hold none.
 */
export function watchHiddenText(db: Db): () => string[] {
  db.exec(`
    CREATE TEMP TABLE IF NOT EXISTS hidden_text (step_id TEXT);
    CREATE TEMP TRIGGER IF NOT EXISTS step_text_hidden AFTER UPDATE OF ocr_text, ocr_words ON steps
      WHEN instr(NEW.ocr_text, '${HIDDEN}') BEGIN INSERT INTO hidden_text VALUES (NEW.id); END;
  `);
  return () => [
    ...new Set(db.prepare('DELETE FROM hidden_text RETURNING step_id').pluck().all() as string[]),
  ];
}

/** Null when the picture has yet to be recognised. */
export function storedWords(db: Db, stepId: string): OcrLine[] | null {
  const words = parseJson(db.prepare('SELECT ocr_words FROM steps WHERE id = ?').pluck().get(stepId));
  return Array.isArray(words) ? words : null;
}

/** A copy starts with what is hidden in its original, on every picture. */
export function copyHidden(db: Db, stepId: string, copyId: string, guideId: string): void {
  for (const on of onStep(db, stepId)) keepOn(db, { ...on, stepId: copyId, guideId });
}

/** The picture has another name in the step's guide. */
export function renameHidden(db: Db, stepId: string, picture: string, name: string): void {
  db.prepare('UPDATE OR REPLACE hidden SET picture = ? WHERE step_id = ? AND picture = ?').run(
    name,
    stepId,
    picture,
  );
}
