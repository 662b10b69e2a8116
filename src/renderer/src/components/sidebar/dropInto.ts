import { parseJson, textsIn } from '@shared/json';
import { attempt } from '@/lib/actions';
import { FOLDER_DRAG_TYPE, GUIDE_DRAG_TYPE, hasType } from '@/lib/dragTypes';

interface Drop {
  dataTransfer: Pick<DataTransfer, 'types' | 'getData'>;
}

/** Moves the dropped guides or folder into a folder, or to the top level when it is null. */
export async function dropInto(folderId: string | null, event: Drop): Promise<void> {
  const { dataTransfer } = event;
  if (hasType(event, GUIDE_DRAG_TYPE)) {
    const ids = textsIn(parseJson(dataTransfer.getData(GUIDE_DRAG_TYPE)));
    if (ids.length) await attempt(() => api.guides.move(ids, folderId));
    return;
  }
  const moved = dataTransfer.getData(FOLDER_DRAG_TYPE);
  if (moved && moved !== folderId) await attempt(() => api.folders.move(moved, folderId));
}
