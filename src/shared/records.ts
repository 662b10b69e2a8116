import type { Annotation, ClickPoint, CropRect } from './annotations';
import type { ImageFrame, ImageLook } from './annotations/imageLook';
import type { Approval } from './approval';
import type { ReviewSchedule } from './approval/review';
import type { CaptureDetails } from './capture';
import type { SopInfo } from './export/sop';
import type { ImageRect } from './geometry';
import type { PublishedRecord, PublishTarget } from './publish';
import type { StepPicture } from './stepPicture';

export interface Placeholder {
  key: string;
  value: string;
}

export interface GuideSettings {
  placeholders: Placeholder[];
  focusedView: boolean;
  keepOffSites: boolean;
  templateId: string | null;
  sop: SopInfo;
  importedFrom: string | null;
  published: Partial<Record<PublishTarget, PublishedRecord>>;
  aiInstructions: string;
  review: ReviewSchedule;
  approval: Approval;
  reusable: boolean;
}

export interface Guide {
  id: string;
  title: string;
  /** Rich text. */
  description: string;
  folderId: string | null;
  isFavorite: boolean;
  settings: GuideSettings;
  tags: string[];
  createdAt: string;
  updatedAt: string;
  /** Present on approved guides: whether the content changed since. */
  approvalChanged?: boolean;
}

export interface GuideSummary extends Guide {
  stepCount: number;
}

export interface Folder {
  id: string;
  title: string;
  parentId: string | null;
  keepOffSites: boolean;
  createdAt: string;
  updatedAt: string;
}

export type BlockType = 'info' | 'warning' | 'success' | 'error' | 'dark';
export type BlockPosition =
  | 'before-title'
  | 'after-title'
  | 'before-description'
  | 'after-description'
  | 'before-image'
  | 'after-image';

export interface Callout {
  id: string;
  type: BlockType;
  position: BlockPosition;
  title: string;
  /** Rich text. */
  description: string;
}

export interface Branch {
  id: string;
  label: string;
  /** A step of the same guide, or "end". */
  target: string;
}

export interface SharedStepLink {
  guideId: string;
  insertId: string;
  stamp: string;
  /** The step of the set, and its place there when the copy was last updated. */
  original?: Pick<Step, 'id' | 'parentId' | 'orderIndex'>;
}

export interface StepSettings {
  forceNewPage: boolean;
  multiImage: boolean;
  contentBlock: boolean;
  focusedView: boolean;
  focusedViewSettings: { scale: number; x: number | null; y: number | null };
  textBlocks: Callout[];
  imageLook: ImageLook;
  frame: ImageFrame;
  altText: string;
  sharedFrom: SharedStepLink | null;
  branches: Branch[];
}

export type StepStatus = 'none' | 'todo' | 'in-progress' | 'done';

export interface Step {
  id: string;
  guideId: string;
  parentId: string | null;
  orderIndex: number;
  title: string;
  /** Rich text. */
  description: string;
  status: StepStatus;
  skipped: boolean;
  imagePath: string | null;
  originalImagePath: string | null;
  crop: CropRect | null;
  click: ClickPoint | null;
  annotations: Annotation[];
  settings: StepSettings;
  capture: CaptureDetails | null;
  ocrText: string | null;
  deletedAt: string | null;
  createdAt: string;
  updatedAt: string;
}

/** The part of a step that undo, versions and restores carry. */
export interface StepState {
  id: string;
  parentId: string | null;
  orderIndex: number;
  status: StepStatus;
  skipped: boolean;
  imagePath: string | null;
  originalImagePath: string | null;
  annotations: Annotation[];
  click: ClickPoint | null;
  crop: CropRect | null;
  settings: StepSettings;
  deletedAt: string | null;
  /** Where the clicked control is in this picture. It comes back together with the picture. */
  controlBounds?: ImageRect;
  /** Present only when the text was asked for. */
  title?: string;
  description?: string;
}

export interface GuideVersion {
  id: string;
  guideId: string;
  label: string;
  auto: boolean;
  stepCount: number;
  createdAt: string;
}

export interface GuideVersionStep {
  id: string;
  parentId: string | null;
  orderIndex: number;
  title: string;
  picture: StepPicture | null;
  contentBlock: boolean;
}

export interface GuideVersionDetail extends GuideVersion {
  title: string;
  steps: GuideVersionStep[];
}
