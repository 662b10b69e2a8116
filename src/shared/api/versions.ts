import type { GuideVersion, GuideVersionDetail } from '../records';
import { operations } from './operations';

export interface VersionsApi {
  list(guideId: string): Promise<GuideVersion[]>;
  get(id: string): Promise<GuideVersionDetail | null>;
  create(guideId: string, label: string): Promise<GuideVersion>;
  autoSave(guideId: string): Promise<GuideVersion | null>;
  rename(id: string, label: string): Promise<void>;
  delete(id: string): Promise<void>;
  restore(id: string): Promise<void>;
}

export const versionsMethods = operations<VersionsApi>()(
  'list',
  'get',
  'create',
  'autoSave',
  'rename',
  'delete',
  'restore',
);
