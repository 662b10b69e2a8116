import type { OcrLine } from '@shared/capture';
import type { Step } from '@shared/records';
import type { Row } from './rows';

/** What can be written to a step, beside its identity and its own times. */
export type StepFields = Omit<Step, 'id' | 'guideId' | 'createdAt' | 'updatedAt'> & {
  ocrWords: OcrLine[] | null;
};

const COLUMNS: Record<keyof StepFields, string> = {
  parentId: 'parent_id',
  orderIndex: 'order_index',
  title: 'title',
  description: 'description',
  status: 'status',
  skipped: 'skipped',
  imagePath: 'image_path',
  originalImagePath: 'original_image_path',
  crop: 'crop',
  click: 'click',
  annotations: 'annotations',
  settings: 'settings',
  deletedAt: 'deleted_at',
  capture: 'capture_meta',
  ocrText: 'ocr_text',
  ocrWords: 'ocr_words',
};

/** The columns of a `Step`. Word boxes are large and only read on their own. */
export const STEP_COLUMNS = [
  'id',
  'guide_id',
  'created_at',
  'updated_at',
  ...Object.values(COLUMNS).filter((column) => column !== COLUMNS.ocrWords),
].join(', ');

/** The inverse of `toStep`, for the fields that are given. */
export function toColumns(fields: Partial<StepFields>): Row {
  const row: Row = {};
  for (const [field, column] of Object.entries(COLUMNS)) {
    const value = fields[field as keyof StepFields];
    if (value !== undefined) row[column] = encode(value);
  }
  return row;
}

function encode(value: unknown): unknown {
  if (typeof value === 'boolean') return Number(value);
  return typeof value === 'object' && value !== null ? JSON.stringify(value) : value;
}
