import type { BlurMark, CropRect, ImageEdits } from '../annotations';
import type { Turn } from '../annotations/imageTransform';
import type { OcrLine } from '../capture';
import type {
  RearrangeAction,
  RedactAnswer,
  RedactOptions,
  RefitEdits,
  ReplaceSource,
  ScanAnswer,
  StepInput,
  StepPatch,
} from '../library';
import type { Step, StepState } from '../records';
import type { MoveTarget } from '../steptree';
import { operations } from './operations';

/** `after` is the step that new steps follow; null puts them at the end. */
export interface StepsApi {
  list(guideId: string): Promise<Step[]>;
  listTrash(guideId: string): Promise<Step[]>;
  create(guideId: string, input: StepInput): Promise<Step>;
  update(id: string, patch: StepPatch): Promise<Step>;
  updateMany(ids: string[], patch: StepPatch): Promise<void>;
  move(ids: string[], target: MoveTarget): Promise<void>;
  rearrange(ids: string[], action: RearrangeAction): Promise<boolean>;
  duplicate(ids: string[]): Promise<string[]>;
  importSteps(ids: string[], guideId: string, after: string | null): Promise<string[]>;
  addImages(guideId: string, images: Uint8Array[], after: string | null): Promise<Step[]>;
  addImageFiles(guideId: string, after: string | null): Promise<Step[]>;
  addFromClipboard(guideId: string, after: string | null): Promise<Step | null>;
  replaceImage(id: string, source: ReplaceSource): Promise<Step | null>;
  removeImage(id: string): Promise<Step>;
  restoreOriginalImage(id: string): Promise<Step>;
  copyImage(id: string): Promise<void>;
  saveImageAs(id: string): Promise<boolean>;
  /** Blurs the kinds of sensitive text that the settings name, or every kind. */
  scan(ids: string[], everyKind?: boolean): Promise<ScanAnswer>;
  /** How many of the guide's steps still wait for their background scan. */
  queuedScans(guideId: string): Promise<number>;
  clearBlurs(ids: string[]): Promise<number>;
  /** With `seen`, the ids of all marks that the caller knows of, stored blurs that are not among them stay. */
  setImageEdits(id: string, edits: ImageEdits, seen?: string[]): Promise<Step>;
  turnImage(id: string, image: Uint8Array, edits: RefitEdits, turn: Turn): Promise<Step>;
  addAsset(guideId: string, image: Uint8Array): Promise<string>;
  ocrWords(id: string): Promise<OcrLine[]>;
  redactText(ids: string[], query: string, options: RedactOptions): Promise<RedactAnswer>;
  copyAnnotations(sourceId: string, annotationIds: string[], targetIds: string[]): Promise<number>;
  setCrop(ids: string[], crop: CropRect | null): Promise<void>;
  snapshot(guideId: string, options?: { text?: boolean }): Promise<StepState[]>;
  /** For an undo: blurs that are not among the `changed` ones stay; without a list, all are as recorded. */
  applySnapshot(guideId: string, states: StepState[], changed?: BlurMark[]): Promise<void>;
  trash(ids: string[]): Promise<void>;
  restore(ids: string[]): Promise<void>;
  purge(ids: string[]): Promise<void>;
}

export const stepsMethods = operations<StepsApi>()(
  'list',
  'listTrash',
  'create',
  'update',
  'updateMany',
  'move',
  'rearrange',
  'duplicate',
  'importSteps',
  'addImages',
  'addImageFiles',
  'addFromClipboard',
  'replaceImage',
  'removeImage',
  'restoreOriginalImage',
  'copyImage',
  'saveImageAs',
  'scan',
  'queuedScans',
  'clearBlurs',
  'setImageEdits',
  'turnImage',
  'addAsset',
  'ocrWords',
  'redactText',
  'copyAnnotations',
  'setCrop',
  'snapshot',
  'applySnapshot',
  'trash',
  'restore',
  'purge',
);
