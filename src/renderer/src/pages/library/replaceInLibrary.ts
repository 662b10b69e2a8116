import { openReplace, someGuides } from '@/components/replace/store';
import { attempt } from '@/lib/actions';
import { viewTitle } from '@/lib/libraryView';
import { useLibrary } from '@/stores/library';

/** Opens find and replace on the ticked guides, else on those listed. */
export async function replaceInLibrary(): Promise<void> {
  const { loading, load } = useLibrary.getState();
  if (loading) await attempt(load);
  const { view, folders, guides, selected } = useLibrary.getState();
  const scopes = selected.length > 0 ? [someGuides(`Selected guides (${selected.length})`, selected)] : [];
  if (view.kind !== 'all' && guides.length > 0) {
    const ids = guides.map(({ id }) => id);
    scopes.push(someGuides(`${viewTitle(view, folders)} (${ids.length})`, ids));
  }
  openReplace(scopes);
}
