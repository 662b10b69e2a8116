import type { Folder } from '../records';
import { operations } from './operations';

export interface FoldersApi {
  list(): Promise<Folder[]>;
  create(input: { title: string; parentId?: string | null }): Promise<Folder>;
  rename(id: string, title: string): Promise<Folder>;
  move(id: string, parentId: string | null): Promise<Folder>;
  setKeepOffSites(id: string, keepOff: boolean): Promise<Folder>;
  delete(id: string, options: { deleteGuides: boolean }): Promise<void>;
}

export const foldersMethods = operations<FoldersApi>()(
  'list',
  'create',
  'rename',
  'move',
  'setKeepOffSites',
  'delete',
);
