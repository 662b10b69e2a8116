import { normalizeApproval } from '@shared/approval';
import { normalizeReview } from '@shared/approval/review';
import { defaultGuideSettings, defaultStepSettings, normalizeTextBlocks } from '@shared/defaults';
import { normalizeSop } from '@shared/export/sop';
import {
  type JsonObject,
  listOrEmpty,
  objectOrNull,
  objectsIn,
  parseJson,
  textOr,
  textsIn,
} from '@shared/json';
import type {
  Folder,
  Guide,
  GuideSettings,
  Placeholder,
  Step,
  StepSettings,
  StepStatus,
} from '@shared/records';

/** A row as stored. SQLite lets any column hold any kind of value, so every one is checked. */
export type Row = Record<string, unknown>;

const STATUSES: StepStatus[] = ['none', 'todo', 'in-progress', 'done'];

export function toGuide(row: Row): Guide {
  return {
    id: textOr(row.id, ''),
    title: textOr(row.title, ''),
    description: textOr(row.description, ''),
    folderId: textOr(row.folder_id, null),
    isFavorite: row.is_favorite === 1,
    settings: guideSettings(parseJson(row.settings)),
    tags: textsIn(parseJson(row.tags)),
    createdAt: textOr(row.created_at, ''),
    updatedAt: textOr(row.updated_at, ''),
  };
}

export function toFolder(row: Row): Folder {
  return {
    id: textOr(row.id, ''),
    title: textOr(row.title, ''),
    parentId: textOr(row.parent_id, null),
    keepOffSites: row.keep_off_sites === 1,
    createdAt: textOr(row.created_at, ''),
    updatedAt: textOr(row.updated_at, ''),
  };
}

export function toStep(row: Row): Step {
  return {
    id: textOr(row.id, ''),
    guideId: textOr(row.guide_id, ''),
    parentId: textOr(row.parent_id, null),
    orderIndex: wholeNumber(row.order_index),
    title: textOr(row.title, ''),
    description: textOr(row.description, ''),
    status: STATUSES.find((status) => status === row.status) ?? 'none',
    skipped: row.skipped === 1,
    imagePath: textOr(row.image_path, null),
    originalImagePath: textOr(row.original_image_path, null),
    crop: objectOrNull(parseJson(row.crop)) as Step['crop'],
    click: objectOrNull(parseJson(row.click)) as Step['click'],
    annotations: listOrEmpty(parseJson(row.annotations)) as Step['annotations'],
    settings: stepSettings(row.settings),
    capture: objectOrNull(parseJson(row.capture_meta)) as Step['capture'],
    ocrText: textOr(row.ocr_text, null),
    deletedAt: textOr(row.deleted_at, null),
    createdAt: textOr(row.created_at, ''),
    updatedAt: textOr(row.updated_at, ''),
  };
}

/** Keys it does not know pass through, so that a newer version's settings survive. */
export function guideSettings(value: unknown): GuideSettings {
  const saved = objectOrNull(value) ?? {};
  return {
    ...defaultGuideSettings,
    ...saved,
    placeholders: objectsIn(saved.placeholders).filter(isPlaceholder),
    focusedView: saved.focusedView === true,
    keepOffSites: saved.keepOffSites === true,
    templateId: textOr(saved.templateId, null),
    sop: normalizeSop(saved.sop),
    importedFrom: textOr(saved.importedFrom, null),
    published: objectOrNull(saved.published) ?? {},
    aiInstructions: textOr(saved.aiInstructions, ''),
    review: normalizeReview(saved.review),
    approval: normalizeApproval(saved.approval),
    reusable: saved.reusable === true,
  };
}

/** What most steps hold. Parsing it again for each of them would take half the time of opening a guide. */
export const DEFAULT_SETTINGS_JSON = JSON.stringify(defaultStepSettings);

/** Keys it does not know pass through, so that a newer version's settings survive. */
export function stepSettings(text: unknown): StepSettings {
  const saved = text === DEFAULT_SETTINGS_JSON ? {} : (objectOrNull(parseJson(text)) ?? {});
  const objectOr = <T>(value: unknown, fallback: T) => (objectOrNull(value) as T | null) ?? fallback;
  return {
    ...defaultStepSettings,
    ...saved,
    focusedViewSettings: objectOr(saved.focusedViewSettings, defaultStepSettings.focusedViewSettings),
    textBlocks: normalizeTextBlocks(saved.textBlocks),
    imageLook: objectOr(saved.imageLook, defaultStepSettings.imageLook),
    frame: objectOr(saved.frame, defaultStepSettings.frame),
    altText: textOr(saved.altText, ''),
    sharedFrom: objectOr(saved.sharedFrom, null),
    branches: objectsIn(saved.branches) as unknown as StepSettings['branches'],
  };
}

function isPlaceholder(entry: JsonObject): entry is JsonObject & Placeholder {
  return typeof entry.key === 'string' && typeof entry.value === 'string';
}

export function wholeNumber(value: unknown): number {
  return Number.isSafeInteger(value) ? (value as number) : 0;
}
