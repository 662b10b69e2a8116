import type { ServedApi } from '@shared/api';
import type { FolderRepo } from '../db/folders';
import { removeGuideFolders } from '../library/deletedFiles';
import type { GuideFiles } from '../library/files';
import type { AfterHiding } from './afterHiding';
import type { Notify } from './changes';

export function folderOperations(
  folders: FolderRepo,
  files: GuideFiles,
  whenHidden: AfterHiding,
  notify: Notify,
): ServedApi['folders'] {
  return {
    list: () => folders.list(),
    create: ({ title, parentId }) => notify(folders.create(title, parentId ?? null)),
    rename: (id, title) => notify(folders.rename(id, title)),
    move: (id, parentId) => notify(folders.move(id, parentId)),
    setKeepOffSites: (id, keepOff) => notify(folders.setKeepOffSites(id, keepOff === true)),

    async delete(id, { deleteGuides }) {
      // Copies of reusable steps in them become ordinary ones then.
      if (deleteGuides) await whenHidden(() => {});
      removeGuideFolders(files, folders.delete(id, deleteGuides));
      notify(null);
    },
  };
}
