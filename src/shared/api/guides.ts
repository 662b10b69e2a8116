import type {
  CopyTexts,
  GuideInput,
  GuideListQuery,
  GuidePatch,
  NewGuide,
  TagChange,
  TagCount,
} from '../library';
import type { Guide, GuideSummary } from '../records';
import { operations } from './operations';

export interface GuidesApi {
  list(query?: GuideListQuery): Promise<GuideSummary[]>;
  get(id: string): Promise<Guide | null>;
  create(input?: GuideInput): Promise<Guide>;
  createWhole(guide: NewGuide): Promise<Guide>;
  update(id: string, patch: GuidePatch): Promise<Guide>;
  setFavorite(ids: string[], favorite: boolean): Promise<void>;
  move(ids: string[], folderId: string | null): Promise<void>;
  /** With texts of its own, the copy is linked to no reusable steps. */
  duplicate(id: string, texts?: CopyTexts): Promise<Guide>;
  delete(ids: string[]): Promise<void>;
  setTags(ids: string[], change: TagChange): Promise<void>;
  allTags(): Promise<TagCount[]>;
}

export const guidesMethods = operations<GuidesApi>()(
  'list',
  'get',
  'create',
  'createWhole',
  'update',
  'setFavorite',
  'move',
  'duplicate',
  'delete',
  'setTags',
  'allTags',
);
