import type { Folder, Guide } from '@shared/records';
import { confirm, pickFolder, prompt, toast } from '@/components/dialogs';
import { awaitField, dropField } from '@/editor/strayTyping';
import { attempt, quoteList } from './actions';
import { plural } from './format';

type Titled<T extends { id: string; title: string }> = Pick<T, 'id' | 'title'>;

/** What pages do with guides and folders. Each asks what it needs and tells its own failure. */
export const libraryActions = {
  /** Answers the new guide, which is to be named next, or nothing when it failed. */
  async newGuide(folderId: string | null): Promise<Guide | undefined> {
    awaitField();
    const guide = await attempt(() => api.guides.create({ folderId }));
    if (!guide) dropField();
    return guide;
  },

  async newFolder(parentId: string | null): Promise<void> {
    const title = await prompt({ title: 'New folder', label: 'Folder name', confirmText: 'Create' });
    if (title) await attempt(() => api.folders.create({ title, parentId }));
  },

  async renameFolder({ id, title }: Titled<Folder>): Promise<void> {
    const name = await prompt({
      title: 'Rename folder',
      label: 'Folder name',
      initial: title,
      confirmText: 'Rename',
    });
    if (name && name !== title) await attempt(() => api.folders.rename(id, name));
  },

  async moveFolder({ id, title }: Titled<Folder>): Promise<void> {
    const target = await pickFolder({ title: `Move “${title}” to…`, excludeId: id });
    if (target) await attempt(() => api.folders.move(id, target.folderId));
  },

  async deleteFolder({ id, title }: Titled<Folder>): Promise<void> {
    const answer = await confirm({
      title: 'Delete folder',
      message: `Delete “${title}” and its subfolders?\nGuides inside are moved to the top level unless you choose to delete them.`,
      checkbox: 'Permanently delete all guides in this folder',
      confirmText: 'Delete',
      danger: true,
    });
    if (answer) await attempt(() => api.folders.delete(id, { deleteGuides: answer.checked }));
  },

  async toggleGuideKeepOffSites({ id, title, settings }: Guide): Promise<void> {
    const keepOffSites = !settings.keepOffSites;
    const saved = await attempt(() => api.guides.update(id, { settings: { keepOffSites } }));
    if (!saved) return;
    const name = `“${title.trim() || 'Untitled'}”`;
    toast(keepOffSites ? `${name} is kept off websites` : `${name} can go on websites again`);
  },

  async toggleFolderKeepOffSites({ id, title, keepOffSites }: Folder): Promise<void> {
    const saved = await attempt(() => api.folders.setKeepOffSites(id, !keepOffSites));
    if (!saved) return;
    toast(
      keepOffSites ? `“${title}” can go on websites again` : `Everything in “${title}” is kept off websites`,
    );
  },

  async renameGuide({ id, title }: Titled<Guide>): Promise<void> {
    const name = await prompt({
      title: 'Rename guide',
      label: 'Guide title',
      initial: title,
      confirmText: 'Rename',
    });
    if (name && name !== title) await attempt(() => api.guides.update(id, { title: name }));
  },

  async duplicateGuide({ id }: Pick<Guide, 'id'>): Promise<void> {
    const copy = await attempt(() => api.guides.duplicate(id));
    if (copy) toast(`Created “${copy.title}”`);
  },

  async moveGuides(ids: string[]): Promise<void> {
    if (!ids.length) return;
    const target = await pickFolder({
      title: ids.length === 1 ? 'Move guide to…' : `Move ${ids.length} guides to…`,
    });
    if (target) await attempt(() => api.guides.move(ids, target.folderId));
  },

  async deleteGuides(guides: Titled<Guide>[]): Promise<void> {
    if (!guides.length) return;
    const one = guides.length === 1;
    const answer = await confirm({
      title: one ? 'Delete guide' : `Delete ${plural(guides.length, 'guide')}`,
      message: `This permanently deletes the ${one ? 'guide' : 'guides'} and all screenshots:\n\n${quoteList(guides.map(({ title }) => title))}`,
      confirmText: 'Delete',
      danger: true,
    });
    if (answer) await attempt(() => api.guides.delete(guides.map(({ id }) => id)));
  },

  async setFavorite(ids: string[], favorite: boolean): Promise<void> {
    await attempt(() => api.guides.setFavorite(ids, favorite));
  },
};
