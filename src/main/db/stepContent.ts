import { listOrEmpty, objectOrNull, parseJson, textOr } from '@shared/json';
import type { Step } from '@shared/records';
import type { Db } from './database';
import { DEFAULT_SETTINGS_JSON, stepSettings, wholeNumber } from './rows';

type StepText = Pick<
  Step,
  'id' | 'parentId' | 'orderIndex' | 'title' | 'description' | 'settings' | 'annotations'
>;
export type StepContent = StepText & Pick<Step, 'skipped' | 'imagePath' | 'crop' | 'click'>;

/** One object for all steps with unchanged settings, which are most. Read-only. */
export const UNCHANGED_SETTINGS = Object.freeze(stepSettings(DEFAULT_SETTINGS_JSON));

/** SQLite drops the usual values itself: handing a string to JavaScript costs more than comparing it. */
const TEXT_COLUMNS = `id, parent_id, order_index, title, description,
  nullif(settings, @unchanged), nullif(annotations, '[]')`;

/**
 * Readers for work that goes through hundreds of guides at once. They return the live steps as `StepRepo.list`
 * does, but only some fields, in a fraction of the time.
 */
export const stepTextReader = (db: Db) => reader(db, TEXT_COLUMNS, toText);

export const stepContentReader = (db: Db) =>
  reader(db, `${TEXT_COLUMNS}, skipped, image_path, crop, click`, toContent);

function reader<T>(db: Db, columns: string, read: (row: unknown[]) => T): (guideId: string) => T[] {
  const select = db
    .prepare(
      `SELECT ${columns} FROM steps WHERE guide_id = @guideId AND deleted_at IS NULL
       ORDER BY order_index, created_at`,
    )
    .raw();
  return (guideId) => (select.all({ guideId, unchanged: DEFAULT_SETTINGS_JSON }) as unknown[][]).map(read);
}

function toText([id, parentId, orderIndex, title, description, settings, marks]: unknown[]): StepText {
  return {
    id: textOr(id, ''),
    parentId: textOr(parentId, null),
    orderIndex: wholeNumber(orderIndex),
    title: textOr(title, ''),
    description: textOr(description, ''),
    settings: settings === null ? UNCHANGED_SETTINGS : stepSettings(settings),
    annotations: listOrEmpty(parseJson(marks)) as Step['annotations'],
  };
}

function toContent(row: unknown[]): StepContent {
  const [skipped, imagePath, crop, click] = row.slice(-4);
  return Object.assign(toText(row), {
    skipped: skipped === 1,
    imagePath: textOr(imagePath, null),
    crop: objectOrNull(parseJson(crop)) as Step['crop'],
    click: objectOrNull(parseJson(click)) as Step['click'],
  });
}
