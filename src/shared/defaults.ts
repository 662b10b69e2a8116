import { noFrame, plainLook } from './annotations/imageLook';
import { noApproval } from './approval';
import { noReview } from './approval/review';
import { emptySop } from './export/sop';
import { objectsIn, textOr } from './json';
import type { BlockPosition, BlockType, Callout, GuideSettings, StepSettings } from './records';

export const BLOCK_TYPES: BlockType[] = ['info', 'warning', 'success', 'error', 'dark'];

export const BLOCK_POSITIONS: BlockPosition[] = [
  'before-title',
  'after-title',
  'before-description',
  'after-description',
  'before-image',
  'after-image',
];

export const defaultGuideSettings: GuideSettings = {
  placeholders: [],
  focusedView: false,
  keepOffSites: false,
  templateId: null,
  sop: emptySop,
  importedFrom: null,
  published: {},
  aiInstructions: '',
  review: noReview,
  approval: noApproval,
  reusable: false,
};

export const defaultStepSettings: StepSettings = {
  forceNewPage: false,
  multiImage: false,
  contentBlock: false,
  focusedView: false,
  focusedViewSettings: { scale: 2, x: null, y: null },
  textBlocks: [],
  imageLook: plainLook,
  frame: noFrame,
  altText: '',
  sharedFrom: null,
  branches: [],
};

export function normalizeTextBlocks(raw: unknown): Callout[] {
  return objectsIn(raw).map((block, place) => ({
    id: textOr(block.id, '') || `tb-${place}`,
    type: BLOCK_TYPES.find((type) => type === block.type) ?? 'info',
    position: BLOCK_POSITIONS.find((position) => position === block.position) ?? 'after-description',
    title: textOr(block.title, ''),
    description: textOr(block.description, ''),
  }));
}
