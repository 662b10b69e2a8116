import { useState } from 'react';
import { TagsDialog } from '@/components/TagsDialog';
import { attempt } from '@/lib/actions';
import { libraryActions } from '@/lib/libraryActions';
import { goTo, routes } from '@/lib/routes';
import { createSampleGuide } from '@/lib/sampleGuide';
import { useLibrary } from '@/stores/library';
import { EmptyState } from './library/EmptyState';
import { GuideTable } from './library/GuideTable';
import { LibraryHeader } from './library/LibraryHeader';
import { SelectionBar } from './library/SelectionBar';
import { Welcome } from './library/Welcome';
import './library/library.css';

export function LibraryPage() {
  const { view, search, guides, loading } = useLibrary();
  /** The guides of the open tags dialog. */
  const [tagged, setTagged] = useState<string[] | null>(null);
  const folderId = view.kind === 'folder' ? view.id : null;

  const createGuide = async () => {
    const guide = await libraryActions.newGuide(folderId);
    if (!guide) return;
    if (view.kind === 'reusable')
      await attempt(() => api.guides.update(guide.id, { settings: { reusable: true } }));
    goTo(routes.guide(guide.id));
  };
  const createSample = async () => {
    const guide = await attempt(createSampleGuide);
    if (guide) goTo(routes.guide(guide.id));
  };

  const list = () => {
    if (loading || guides.length) return <GuideTable onTags={setTagged} />;
    if (view.kind === 'all' && !search) return <Welcome onCreate={createGuide} onSample={createSample} />;
    return <EmptyState view={view} searching={search !== ''} onCreate={createGuide} />;
  };

  return (
    <>
      <LibraryHeader folderId={folderId} onCreate={createGuide} />
      <SelectionBar onTags={setTagged} />
      {list()}
      {tagged && <TagsDialog guideIds={tagged} onClose={() => setTagged(null)} />}
    </>
  );
}
