import { createHash } from 'node:crypto';
import { type Annotation, type BlurMark, isBlur } from '@shared/annotations';
import { type Turned, turnedBack, turnRect } from '@shared/annotations/imageTransform';
import type { OcrLine } from '@shared/capture';
import { listOrEmpty, objectOrNull, parseJson, textOr } from '@shared/json';
import type { SharedStepLink, Step } from '@shared/records';
import { centerOf, covers, growRect, rectContains } from '@shared/rects';
import { isAsStrong } from '@shared/sensitive/missingBlurs';
import { HIDDEN, joinLines, readableText, unreadText } from '@shared/sensitive/readableText';
import type { StepCopies } from '@shared/stepLinks';
import type { KnownBlur, Retaken } from '@shared/transfer/package/guidePackage';
import { noteUnsent } from '../sync/links';
import type { Db } from './database';
import type { Row } from './rows';
import type { StepFields } from './stepColumns';

/**
 * The rule for everything that is hidden: a blur stays on its picture, wherever the step shows that again, until
 * somebody removes it. So the table `hidden` keeps what is hidden on each picture that a step has shown, also of steps
 * that are gone, which a version may bring back. Whatever writes the marks or the picture of a step passes here.
 * A turned picture is the same one: what is hidden on one is hidden on the other.
 */

/** Whether whoever leaves this blur out does so on purpose. */
export type Uncovers = (blur: BlurMark) => boolean;

export const uncoversNothing: Uncovers = () => false;
export const uncoversAll: Uncovers = () => true;

/** A step and one of the pictures that it shows or has shown. */
export interface Place {
  stepId: string;
  guideId: string;
  picture: string;
}

export interface HiddenOn extends Place {
  blurs: BlurMark[];
  /** What somebody has uncovered, though it may be hidden again by now: no background scan may do that. */
  uncovered: BlurMark[];
  turned: Turned | null;
  /** Whether the step shows only a part of the picture. */
  cropped?: boolean;
  retaken?: Retaken | null;
  copyOf?: string | null;
}

export const hidesAny = ({ blurs, cropped }: Pick<HiddenOn, 'blurs' | 'cropped'>): boolean =>
  blurs.length > 0 || cropped === true;

/** The table in a backup may lack the newest column. */
const SELECT = 'SELECT * FROM hidden WHERE';

export function hiddenOn(db: Db, stepId: string, picture: string): HiddenOn | null {
  const row = db.prepare(`${SELECT} step_id = ? AND picture = ?`).get(stepId, picture);
  return row ? toHidden(row as Row) : null;
}

/** For every step that shows the picture or has shown it, in whatever guide. */
export function hiddenWherever(db: Db, picture: string): HiddenOn[] {
  return (db.prepare(`${SELECT} picture = ? ORDER BY rowid`).all(picture) as Row[]).map(toHidden);
}

/** The pictures on which these blurs of a step came to be, the oldest first. They show what was to be hidden. */
export function originsOf(db: Db, stepId: string, blurs: readonly BlurMark[]): HiddenOn[] {
  const all = onStep(db, stepId);
  const first = blurs.map(({ id }) => all.find((on) => byId(on.blurs).has(id)));
  return all.filter((on) => first.includes(on));
}

/** On every picture that the step has shown, the oldest first. */
export function onStep(db: Db, stepId: string): HiddenOn[] {
  return (db.prepare(`${SELECT} step_id = ? ORDER BY rowid`).all(stepId) as Row[]).map(toHidden);
}

/** On every picture of the guide. */
export function hiddenIn(db: Db, guideId: string): HiddenOn[] {
  return (db.prepare(`${SELECT} guide_id = ?`).all(guideId) as Row[]).map(toHidden);
}

function toHidden(row: Row): HiddenOn {
  const marks = (text: unknown) => listOrEmpty(parseJson(text)).filter(isBlur);
  return {
    stepId: textOr(row.step_id, ''),
    guideId: textOr(row.guide_id, ''),
    picture: textOr(row.picture, ''),
    blurs: marks(row.blurs),
    uncovered: marks(row.uncovered),
    turned: objectOrNull(parseJson(row.turned)) as Turned | null,
    cropped: row.cropped === 1,
    retaken: objectOrNull(parseJson(row.retaken)) as Retaken | null,
    copyOf: typeof row.copy_of === 'string' ? row.copy_of : null,
  };
}

/** On the picture and its turned forms. */
export function keepOn(db: Db, on: HiddenOn): void {
  const known = onStep(db, on.stepId);
  const write = db.prepare(
    `INSERT INTO hidden (step_id, picture, guide_id, blurs, uncovered, turned, cropped, retaken, copy_of)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET
       guide_id = excluded.guide_id, blurs = excluded.blurs, uncovered = excluded.uncovered, turned = excluded.turned,
       cropped = excluded.cropped, retaken = excluded.retaken, copy_of = excluded.copy_of`,
  );
  const forms = new Map([[on.picture, on]]);
  // Their own forms are added while the loop runs.
  for (const form of forms.values()) {
    const { stepId, picture, guideId, cropped, copyOf = null } = form;
    const marks = [form.blurs, form.uncovered].map((blurs) => JSON.stringify(blurs));
    const [turned, retaken] = [form.turned, form.retaken].map((from) => (from ? JSON.stringify(from) : null));
    write.run(stepId, picture, guideId, ...marks, turned, Number(cropped ?? false), retaken, copyOf);
    for (const other of otherForms(known, form))
      if (!forms.has(other.picture)) forms.set(other.picture, other);
  }
  // A step that came back to its guide by way of another one has nothing new.
  if (hidesAny(on) && on.picture !== on.guideId) hideInCopied(db, on.guideId, [on.picture]);
}

/**
 * Steps that were copied out of the guide must not tell either what it hides, unless the picture shows beside them. Nor
 * must they tell what it has learned of the guide that its own steps came from.
 */
function hideInCopied(db: Db, guideId: string, pictures: readonly string[]): void {
  const from = new Map(pictures.map((picture) => [picture, isOrigin({ picture }) ? picture : guideId]));
  const copied = db.prepare(
    `UPDATE hidden AS copied SET cropped = 1 FROM json_each(@from) AS place
     WHERE copied.picture = place.value AND NOT cropped
       AND (guide_id = @guideId OR step_id IN (SELECT step_id FROM hidden WHERE picture = @guideId))
       AND NOT EXISTS (
         SELECT 1 FROM steps WHERE guide_id = copied.guide_id AND image_path = place.key AND deleted_at IS NULL
       )
     RETURNING guide_id`,
  );
  const guides = copied.pluck().all({ from: JSON.stringify(Object.fromEntries(from)), guideId }) as string[];
  for (const id of new Set(guides)) noteUnsent(db, id);
}

/** Beside its pictures, a copied step knows the guide that it came from, and whether other steps hide something there. */
export const isOrigin = ({ picture }: Pick<HiddenOn, 'picture'>): boolean => !picture.includes('.');

/** The picture that this one was turned from, and those that were turned from this one. */
function otherForms(known: readonly HiddenOn[], on: HiddenOn): HiddenOn[] {
  const forms = known.flatMap((form) =>
    form.turned?.picture === on.picture ? { ...form, ...turnedMarks(on, form.turned) } : [],
  );
  if (!on.turned) return forms;
  const { picture } = on.turned;
  const source = known.find((form) => form.picture === picture) ?? { ...on, picture, turned: null };
  return [...forms, { ...source, ...turnedMarks(on, turnedBack(on.turned, on.picture)) }];
}

function turnedMarks({ blurs, uncovered, cropped }: HiddenOn, { turn, size }: Turned) {
  const turned = (blur: BlurMark) => ({ ...blur, ...turnRect(turn, blur, size) });
  return { blurs: blurs.map(turned), uncovered: uncovered.map(turned), cropped };
}

/** The step is to show one of its pictures turned. */
export function keepTurned(db: Db, place: Place, turned: Turned): void {
  const source = hiddenOn(db, place.stepId, turned.picture);
  const form = { ...place, blurs: [], uncovered: [], turned, ...(source && turnedMarks(source, turned)) };
  const known = hiddenOn(db, place.stepId, place.picture)?.blurs ?? [];
  keepOn(db, { ...form, blurs: [...form.blurs, ...notHiddenBy(form.blurs, known)] });
}

/** Whether any of these hides the same, however well. Turning a blur there and back may cost a fraction of a pixel. */
export const isUnder = (blur: BlurMark, cover: readonly BlurMark[]) =>
  cover.some((other) => covers(growRect(other, 0.01), blur));

/** Whether any of these hides the same as well: letters can be read through a weaker effect. */
export const isHiddenBy = (blur: BlurMark, cover: readonly BlurMark[]) =>
  cover.some((other) => isAsStrong(other, blur) && isUnder(blur, [other]));

/**
 * The same blur may come back from before it was moved or got another effect. Its new id follows from what it hides, so that
 * two computers that add it have the same marks.
 */
export function withFreeIds(blurs: readonly BlurMark[], marks: readonly Annotation[]): BlurMark[] {
  const given = new Set(marks.map((mark) => mark?.id));
  const taken = new Set([...given, ...blurs.map(({ id }) => id)]);
  return blurs.map((blur) => {
    if (!given.has(blur.id)) return blur;
    const { x, y, width, height, mode } = blur;
    let { id } = blur;
    while (taken.has(id)) {
      const text = JSON.stringify([id, x, y, width, height, mode]);
      id = createHash('sha256').update(text).digest('hex').slice(0, 32);
    }
    taken.add(id);
    return { ...blur, id };
  });
}

/** Whether the blur came back so. */
export const cameBack = ({ id }: BlurMark) => /^[\da-f]{32}$/.test(id);

/** What has to be added to these marks so that they hide all of the known blurs. */
function notHiddenBy(marks: readonly Annotation[], known: readonly BlurMark[]): BlurMark[] {
  const given = marks.filter(isBlur);
  return withFreeIds(
    known.filter((blur) => !isHiddenBy(blur, given)),
    marks,
  );
}

const byId = (blurs: readonly BlurMark[]) => new Map(blurs.map((blur) => [blur.id, blur]));

/** What is hidden on the picture with these marks, given what was hidden there before. */
function hiddenWith(marks: Annotation[], before: HiddenOn, uncovers: Uncovers): HiddenOn {
  const given = marks.filter(isBlur);
  const missing = before.blurs.filter((blur) => !isHiddenBy(blur, given));
  const kept = withFreeIds(
    missing.filter((blur) => !uncovers(blur)),
    marks,
  );
  // Of a blur that is changed step by step, what it hid at first: that is what others know.
  const bare = before.uncovered.filter((blur) => !isHiddenBy(blur, before.blurs));
  const uncovered = [...before.uncovered, ...missing.filter(uncovers), ...bare];
  return { ...before, blurs: [...given, ...kept], uncovered: [...byId(uncovered).values()] };
}

/** These marks on a picture of the step, with everything that is hidden there by now. */
export function marksWithHidden(
  db: Db,
  stepId: string,
  picture: string,
  marks: readonly Annotation[],
): Annotation[] {
  return [...marks, ...notHiddenBy(marks, hiddenOn(db, stepId, picture)?.blurs ?? [])];
}

/** Keeps the last place of each, as a blur may be moved any number of times. */
export const withKnown = ({ picture, known }: Retaken, blurs: readonly KnownBlur[]): Retaken => ({
  picture,
  known: [
    ...new Map([...known, ...blurs].map((blur) => [`${blur.on} ${blur.id} ${blur.mode}`, blur])).values(),
  ],
});

/** Adds what is known of a picture elsewhere. */
export function takeHidden(db: Db, on: HiddenOn, uncovers = uncoversNothing): void {
  if (on.turned && !hiddenOn(db, on.stepId, on.picture)?.turned) keepTurned(db, on, on.turned);
  const before = hiddenOn(db, on.stepId, on.picture) ?? { ...on, blurs: [] };
  const isBare = (blur: BlurMark) => uncovers(blur) && on.uncovered.some(({ id }) => id === blur.id);
  const uncovered = [...byId([...before.uncovered, ...on.uncovered]).values()];
  const cropped = before.cropped || on.cropped;
  const retaken = on.retaken ? withKnown(on.retaken, before.retaken?.known ?? []) : before.retaken;
  const copyOf = on.copyOf ?? before.copyOf;
  keepOn(db, hiddenWith(on.blurs, { ...before, uncovered, cropped, retaken, copyOf }, isBare));
}

type Shown = Pick<Step, 'imagePath' | 'annotations' | 'crop' | 'ocrText'>;

const NOTHING: Shown = { imagePath: null, annotations: [], crop: null, ocrText: null };

/** The fields to write, with the marks as they may show and without the text under them. */
export function withHidden(
  db: Db,
  { id, guideId }: Pick<Step, 'id' | 'guideId'>,
  fields: Partial<StepFields>,
  uncovers: Uncovers,
  before = NOTHING,
): Partial<StepFields> {
  const { imagePath: picture = before.imagePath, crop = before.crop, settings } = fields;
  const isNew = picture !== before.imagePath;
  const known = picture === null ? null : hiddenOn(db, id, picture);
  // When only the picture changes, the marks stay but for the blurs, which belong to the earlier one.
  const given = fields.annotations ?? before.annotations.filter((mark) => !(isNew && known && isBlur(mark)));
  let annotations = given;
  if (picture !== null && (isNew || fields.annotations || fields.crop !== undefined)) {
    const place = { stepId: id, guideId, picture, blurs: [], uncovered: [], turned: null };
    const hidden = hiddenWith(given, known ?? place, uncovers);
    annotations = [...given, ...hidden.blurs.filter((blur) => !given.includes(blur))];
    keepOn(db, { ...hidden, cropped: crop !== null });
  }
  if (settings?.sharedFrom) noteCopyOf(db, { id, guideId }, settings.sharedFrom);
  const changed = isNew || annotations.length > given.length ? { ...fields, annotations } : fields;
  const blurs = annotations.filter(isBlur);

  if (fields.ocrWords) return { ...changed, ...readable(fields.ocrWords, blurs) };
  if (fields.ocrText !== undefined) {
    // Nothing tells which part of the text is under the blurs.
    return annotations.length === given.length || !fields.ocrText
      ? changed
      : { ...changed, ocrText: unreadText(fields.ocrText) };
  }
  // Recognised text tells what to blur: that of another picture would leave secrets in sight.
  if (isNew) return { ...changed, ocrText: known ? HIDDEN : null, ocrWords: null };
  if (before.ocrText === '') return changed;

  const earlier = before.annotations.filter(isBlur);
  const isHidden = !blurs.every((blur) => isUnder(blur, earlier));
  const isBare = before.ocrText?.includes(HIDDEN) && !earlier.every((blur) => isUnder(blur, blurs));
  const words = isHidden && storedWords(db, id);
  const unread = { ocrText: unreadText(before.ocrText), ocrWords: null };
  const text = words ? readable(words, blurs) : isHidden ? unread : {};
  return { ...changed, ...text, ...(isBare && { ocrWords: null }) };
}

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
  db.prepare(
    `INSERT OR REPLACE INTO hidden (step_id, picture, guide_id, blurs, uncovered, turned, cropped, retaken, copy_of, in_set)
     SELECT ?, picture, ?, blurs, uncovered, turned, cropped, retaken, copy_of, in_set FROM hidden WHERE step_id = ? ORDER BY rowid`,
  ).run(copyId, guideId, stepId);
}

type Having = Pick<StepCopies, 'has'>;

const hidesBeside = (db: Db, guideId: string, steps: Having) =>
  Number(hiddenIn(db, guideId).some((on) => hidesAny(on) && !isOrigin(on) && !steps.has(on.stepId)));

/**
 * The texts of steps that are copied into another guide must not tell there either what other steps of theirs hide.
 */
export function keepOthersHidden(db: Db, from: string, guideId: string, copies: StepCopies): void {
  db.prepare(
    `INSERT OR REPLACE INTO hidden (step_id, picture, guide_id, cropped)
     SELECT value, @from, @guideId, @cropped FROM json_each(@copies)`,
  ).run({
    from,
    guideId,
    cropped: hidesBeside(db, from, copies),
    copies: JSON.stringify([...copies.values()]),
  });
}

/** The same for all `copies` that a guide has of these steps, whenever they were made. */
export function keepOthersStillHidden(
  db: Db,
  from: string,
  guideId: string,
  steps: Having,
  copies: readonly string[],
): void {
  const values = { from, cropped: hidesBeside(db, from, steps), copies: JSON.stringify(copies) };
  const among = 'step_id IN (SELECT value FROM json_each(@copies))';
  db.prepare(`UPDATE hidden SET cropped = @cropped WHERE picture = @from AND ${among}`).run(values);
  const hiding = db.prepare(
    `SELECT DISTINCT picture FROM hidden WHERE ${among} AND (cropped OR blurs <> '[]') AND picture <> guide_id`,
  );
  hideInCopied(db, guideId, hiding.pluck().all(values) as string[]);
}

/** An earlier state came back with whole pictures. Once these are gone, the guide must not tell what was cropped away. */
export function keepCropped(db: Db, guideId: string, before: readonly HiddenOn[]): void {
  const pictures = before.flatMap(({ cropped, picture }) => (cropped ? picture : []));
  db.prepare(
    'UPDATE hidden SET cropped = 1 WHERE guide_id = ? AND picture IN (SELECT value FROM json_each(?))',
  ).run(guideId, JSON.stringify(pictures));
}

/**
 * The step is a linked copy. It is to hide what its set hides for as long as it exists, though it may lose the link when
 * somebody edits it on a computer that lacks the set.
 */
export function noteCopyOf(
  db: Db,
  { id, guideId }: Pick<Step, 'id' | 'guideId'>,
  link: SharedStepLink,
): void {
  db.prepare(
    `INSERT INTO hidden (step_id, picture, guide_id, copy_of) VALUES (?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET copy_of = excluded.copy_of`,
  ).run(id, link.guideId, guideId, link.original?.id ?? null);
  noteInSet(db, id);
}

/** Keeps what the set of a linked copy hides by now. Once the link is lost, this tells what the step hides only because of that. */
function noteInSet(db: Db, stepId: string): void {
  db.prepare(
    `UPDATE hidden SET in_set = original.blurs FROM hidden AS origin, hidden AS original
     WHERE hidden.step_id = ? AND origin.step_id = hidden.step_id
       AND original.step_id = origin.copy_of AND original.picture = hidden.picture`,
  ).run(stepId);
}

/** Whether the step is or was a linked copy of a set that is here, as far as this computer was told. */
export function isCopy(db: Db, stepId: string): boolean {
  const isHere = db.prepare('SELECT 1 FROM guides WHERE id = ?');
  return onStep(db, stepId).some(({ copyOf, picture: setId }) => copyOf && isHere.get(setId));
}

/** The step was unlinked on purpose. Computers that know of the link learn that by the empty text. */
export function forgetCopyOf(db: Db, stepId: string): void {
  db.prepare("UPDATE hidden SET copy_of = '' WHERE step_id = ? AND copy_of IS NOT NULL").run(stepId);
}

/** The picture has another name in the step's guide. */
export function renameHidden(db: Db, stepId: string, picture: string, name: string): void {
  db.prepare('UPDATE OR REPLACE hidden SET picture = ? WHERE step_id = ? AND picture = ?').run(
    name,
    stepId,
    picture,
  );
  // They name it in several places.
  db.prepare(
    `UPDATE hidden SET turned = replace(turned, @picture, @name), retaken = replace(retaken, @picture, @name)
     WHERE step_id = @stepId`,
  ).run({ stepId, picture: JSON.stringify(picture), name: JSON.stringify(name) });
}

/**
 * Linked steps hide what their set hides from now on, whatever was uncovered in them before. Only what it hides now, which
 * `inSet` tells, stays uncovered.
 */
export function forgetUncovered(
  db: Db,
  stepIds: readonly string[],
  inSet: (blur: BlurMark, picture: string) => boolean = uncoversNothing,
): void {
  const write = db.prepare('UPDATE hidden SET uncovered = ? WHERE step_id = ? AND picture = ?');
  for (const { stepId, picture, uncovered } of stepIds.flatMap((id) => onStep(db, id))) {
    const kept = uncovered.filter((blur) => inSet(blur, picture));
    if (kept.length < uncovered.length) write.run(JSON.stringify(kept), stepId, picture);
  }
}

/**
 * Whether the same blur is among these, unchanged. Whoever uncovered it in a linked copy has not decided about what the set
 * made of it since.
 */
export const isSameIn = (blurs: readonly BlurMark[], blur: BlurMark) =>
  blurs.some((other) => other.id === blur.id && isHiddenBy(blur, [other]) && isHiddenBy(other, [blur]));

/** Whether both are over the same text. The edges of blurs in neighbouring rows may overlap too. */
const shareText = (a: BlurMark, b: BlurMark) => rectContains(a, centerOf(b)) || rectContains(b, centerOf(a));

/** A new copy of a reusable step takes the place of an older one, where somebody may have uncovered something. */
export function takeOverHidden(db: Db, copyId: string, stepId: string): void {
  const pictures = db.prepare('SELECT picture FROM hidden WHERE step_id = ?').pluck().all(copyId) as string[];
  for (const picture of pictures) {
    const copied = hiddenOn(db, copyId, picture)!;
    if (copied.turned && !hiddenOn(db, stepId, picture)) keepTurned(db, { ...copied, stepId }, copied.turned);
    const { blurs = [], uncovered: bare = [] } = hiddenOn(db, stepId, picture) ?? {};
    const isBare = (mark: BlurMark) => isSameIn(bare, mark) && !isHiddenBy(mark, blurs);
    const bared = copied.blurs.filter(isBare);
    // What the set uncovered too is to be hidden when the set hides it again.
    const known = byId(bared);
    const uncovered = bare.filter(({ id }) => known.has(id));
    const hidden = copied.blurs.filter((blur) => !isBare(blur));
    const shown = db.prepare('SELECT annotations FROM steps WHERE id = ? AND image_path = ?').pluck();
    const annotations = shown.get(stepId, picture);
    // A weaker or smaller blur may be left there. The set may never have shown this picture with what the copy hid on it.
    const own =
      annotations === undefined ? blurs : blurs.filter((blur) => bared.some((mark) => shareText(blur, mark)));
    const kept = notHiddenBy(hidden, own);
    keepOn(db, { ...copied, stepId, blurs: [...hidden, ...kept], uncovered });
    if (bared.length === 0) continue;
    const marks = listOrEmpty(parseJson(annotations)).filter((mark) => !isBlur(mark) || !isBare(mark));
    db.prepare('UPDATE steps SET annotations = ? WHERE id = ? AND image_path = ?').run(
      JSON.stringify([...marks, ...kept]),
      stepId,
      picture,
    );
  }
  db.prepare('DELETE FROM hidden WHERE step_id = ?').run(copyId);
  noteInSet(db, stepId);
}
