import type { Annotation, BlurMark, ClickPoint, ImageEdits } from './annotations';
import type { CaptureDetails } from './capture';
import type { SopInfo } from './export/sop';
import type { GuideSettings, Step, StepSettings, StepStatus } from './records';

/** What the library operations take and answer beside the records themselves. */

export type GuideSortKey = 'title' | 'createdAt' | 'updatedAt';
export type SortDirection = 'asc' | 'desc';

export interface GuideListQuery {
  /** Only these, reusable or not. */
  ids?: string[];
  /** "all" or absent: every folder; null: guides in no folder. */
  folderId?: string | null;
  favoritesOnly?: boolean;
  reusable?: boolean;
  awaitingApproval?: boolean;
  reviewDue?: boolean;
  tag?: string;
  search?: string;
  sortBy?: GuideSortKey;
  sortDir?: SortDirection;
}

export interface GuideInput {
  title?: string;
  folderId?: string | null;
}

/** The texts that a copy gets instead of its guide's. */
export interface CopyTexts {
  title: string;
  description: string;
  /** By the ids of the guide's own steps. */
  steps: (Pick<Step, 'id' | 'title' | 'description'> & Pick<StepSettings, 'textBlocks'>)[];
}

export interface GuidePatch {
  title?: string;
  description?: string;
  settings?: Partial<Omit<GuideSettings, 'sop'>> & { sop?: Partial<SopInfo> };
}

export interface TagChange {
  add?: string[];
  remove?: string[];
}

export interface TagCount {
  tag: string;
  count: number;
}

export interface StepInput {
  parentId?: string | null;
  title?: string;
  description?: string;
  status?: StepStatus;
  imagePath?: string | null;
  click?: ClickPoint | null;
  annotations?: Annotation[];
  settings?: Partial<StepSettings>;
  capture?: CaptureDetails | null;
  /** The new step goes right after this one. */
  after?: string | null;
}

/** Names its parent and its picture by their indexes in the guide. */
export interface NewGuideStep extends Omit<StepInput, 'parentId' | 'imagePath' | 'after'> {
  parent: number | null;
  picture: number | null;
}

/** A guide that comes in with all its content, or not at all. */
export interface NewGuide extends GuideInput {
  description: string;
  pictures: Uint8Array[];
  steps: NewGuideStep[];
}

export interface StepPatch {
  title?: string;
  description?: string;
  status?: StepStatus;
  skipped?: boolean;
  settings?: Partial<StepSettings>;
}

export type RearrangeAction = 'indent' | 'outdent' | 'up' | 'down';

/** The edits that go with a turned or retaken screenshot. */
export interface RefitEdits extends ImageEdits {
  click: ClickPoint | null;
  capture: CaptureDetails | null;
}

export type ReplaceSource = Uint8Array | 'clipboard' | 'file' | 'screenshot';

export interface RedactOptions {
  matchCase?: boolean;
  wholeWord?: boolean;
  /** The effect of its blurs. */
  mode?: BlurMark['mode'];
  /** The ids of its blurs begin with this. */
  search?: string;
}

export interface ScanAnswer {
  scanned: number;
  blurred: number;
}

export interface RedactAnswer {
  steps: number;
  blurred: number;
}
