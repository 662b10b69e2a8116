import { type Annotation, type BlurMark, isBlur } from '@shared/annotations';
import { type Turned, turnRect } from '@shared/annotations/imageTransform';
import type { OcrLine } from '@shared/capture';
import { listOrEmpty, objectOrNull, parseJson, textOr } from '@shared/json';
import type { Step } from '@shared/records';
import { sameRect } from '@shared/rects';
import { HIDDEN, joinLines, readableText, unreadText } from '@shared/sensitive/readableText';
import type { CountedBlur, HiddenBlurs, HiddenPicture } from '@shared/transfer/package/guidePackage';
import { afterWriting, counted, type Decides, decidesNothing, knowsMore, merged } from './blurCounts';
import type { Db } from './database';
import type { Row } from './rows';
import type { StepFields } from './stepColumns';

/*
 * A step has blurs of its own on each picture: when it shows a picture again, it hides there what it hid last.
 *
 * - The table `hidden` has the blurs of each picture that a step shows or has shown, and those that somebody removed
 *   (`uncovered`). Steps that are gone keep theirs, as a version may bring them back.
 * - What is hidden on a picture is also hidden on those that were turned from it, unless it was removed there.
 * - Whatever writes a step's marks or picture passes `withHidden`. The marks only move or remove blurs that their writer
 *   decides about (`blurCounts.ts`), and the step shows all that are left.
 * - The step's recognised text has no letters that lie under a blur. Where nothing tells which these are, all of it goes
 *   until the picture is read again.
 */

/** A step and one of the pictures that it shows or has shown. */
export interface Place {
  stepId: string;
  guideId: string;
  picture: string;
}

export interface HiddenOn extends Place, HiddenPicture {}

/** Like all that is read here, with what is hidden on the picture that this one was turned from. */
export function hiddenOn(db: Db, stepId: string, picture: string): HiddenOn | null {
  return select(db, 'step_id = ? AND picture = ?', [stepId, picture])[0] ?? null;
}

/** For every step that shows the picture or has shown it, in whatever guide. */
export const hiddenWherever = (db: Db, picture: string): HiddenOn[] => select(db, 'picture = ?', [picture]);

/** On every picture that the step has shown, the oldest first. */
export const onStep = (db: Db, stepId: string): HiddenOn[] => select(db, 'step_id = ?', [stepId]);

/** On every picture of the guide. */
export const hiddenIn = (db: Db, guideId: string): HiddenOn[] => select(db, 'guide_id = ?', [guideId]);

function select(db: Db, condition: string, values: string[], depth = 0): HiddenOn[] {
  // Earlier versions also kept where copied steps came from, in rows that name a guide in place of a picture.
  const rows = db.prepare(`SELECT * FROM hidden WHERE ${condition} AND instr(picture, '.') ORDER BY rowid`);
  return (rows.all(...values) as Row[]).map((row) => withTurned(db, toHidden(row), depth));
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

function withTurned(db: Db, on: HiddenOn, depth: number): HiddenOn {
  const { turned, stepId } = on;
  if (!turned || depth === MOST_TURNS) return on;
  const [source] = select(db, 'step_id = ? AND picture = ?', [stepId, turned.picture], depth + 1);
  const blurs = source?.blurs.map((blur) => ({ ...blur, ...turnRect(turned.turn, blur, turned.size) })) ?? [];
  return { ...on, ...merged(on, { blurs, uncovered: [] }) };
}

/** A damaged file may name pictures in a circle. */
const MOST_TURNS = 50;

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
  return known ? withBlursOf(afterWriting(known, marks.filter(isBlur), decidesNothing), marks) : marks;
}

/** What a step shows before it is written. A new one shows nothing yet. */
type Before = Pick<Step, 'id' | 'guideId'> & Partial<Pick<Step, 'imagePath' | 'annotations' | 'ocrText'>>;
type Fields = Partial<StepFields>;

/** The fields to write to a step, with all blurs that its picture then has and without the text under them. */
export function withHidden(db: Db, before: Before, fields: Fields, decides: Decides): Fields {
  const { id: stepId, guideId, imagePath = null, annotations: marks = [] } = before;
  const { imagePath: picture = imagePath } = fields;
  const isNew = picture !== imagePath;
  if (!isNew && !fields.annotations)
    return { ...fields, ...maskedText(db, before, fields, marks.filter(isBlur)) };

  // When only the picture changes, the other marks stay. The blurs belong to the earlier one.
  let annotations = fields.annotations ?? marks.filter((mark) => !isBlur(mark));
  const known = picture === null ? null : hiddenOn(db, stepId, picture);
  if (picture !== null) {
    const on = known ?? { stepId, guideId, picture, blurs: [], uncovered: [], turned: null };
    const now = { ...on, ...afterWriting(on, annotations.filter(isBlur), decides) };
    keepOn(db, now);
    annotations = withBlursOf(now, annotations);
  }
  // Recognised text tells what to blur: that of another picture would leave secrets in sight.
  if (isNew && fields.ocrText === undefined)
    return { ...fields, annotations, ocrText: known ? HIDDEN : null, ocrWords: null };
  return { ...fields, annotations, ...maskedText(db, before, fields, annotations.filter(isBlur)) };
}

/** The recognised text to write, given or stored, without what lies under these blurs. */
function maskedText(db: Db, before: Before, fields: Fields, blurs: BlurMark[]): Fields {
  const { id, annotations: marks = [], ocrText: stored = null } = before;
  const { ocrText, ocrWords, annotations = marks } = fields;
  if (ocrWords) return readable(ocrWords, blurs);
  // Nothing tells which part of the text is under a blur that was not given with it.
  if (ocrText !== undefined)
    return ocrText && !hasAll(annotations, blurs) ? { ocrText: unreadText(ocrText) } : {};
  if (stored === '') return {};

  // What was under a blur that is gone has to be read again.
  const isBare = stored?.includes(HIDDEN) && !hasAll(blurs, marks.filter(isBlur));
  const unread = isBare && { ocrWords: null };
  if (hasAll(marks, blurs)) return { ...unread };
  const words = storedWords(db, id);
  return words ? { ...readable(words, blurs), ...unread } : { ocrText: unreadText(stored), ocrWords: null };
}

const hasAll = (marks: readonly Annotation[], blurs: readonly BlurMark[]): boolean =>
  blurs.every((blur) => marks.some((mark) => mark?.id === blur.id && isBlur(mark) && sameRect(mark, blur)));

function readable(lines: OcrLine[], blurs: BlurMark[]): Fields {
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

/** The picture has another name in the step's guide. */
export function renameHidden(db: Db, stepId: string, picture: string, name: string): void {
  const rename = db.prepare('UPDATE OR REPLACE hidden SET picture = ? WHERE step_id = ? AND picture = ?');
  rename.run(name, stepId, picture);
}
