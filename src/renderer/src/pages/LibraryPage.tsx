import { FileDown } from 'lucide-react';
import { useRef, useState } from 'react';
import { toast } from '@/components/dialogs';
import { TagsDialog } from '@/components/TagsDialog';
import { attempt } from '@/lib/actions';
import { hasFiles } from '@/lib/droppedImages';
import { libraryActions } from '@/lib/libraryActions';
import { goTo, routes } from '@/lib/routes';
import { useDropTarget } from '@/lib/useDropTarget';
import { useWindowEvent } from '@/lib/useWindowEvent';
import { useLibrary } from '@/stores/library';
import { useSyncBadges } from '@/stores/syncBadges';
import { droppedImport } from './library/droppedImport';
import { EmptyState } from './library/EmptyState';
import { GuideImport, type ImportRequest } from './library/GuideImport';
import { GuideTable } from './library/GuideTable';
import { LibraryHeader } from './library/LibraryHeader';
import { SelectionBar } from './library/SelectionBar';
import { createSampleGuide } from './library/sampleGuide';
import { Welcome } from './library/Welcome';
import './library/library.css';

export function LibraryPage() {
  const { view, search, guides, loading } = useLibrary();
  /** The guides of the open tags dialog. */
  const [tagged, setTagged] = useState<string[] | null>(null);
  const making = useRef<Promise<void>>(null);
  const [makingSample, setMakingSample] = useState(false);
  const [importing, setImport] = useState<ImportRequest | null>(null);
  useSyncBadges();
  const folderId = view.kind === 'folder' ? view.id : null;

  const makeGuide = async () => {
    const guide = await libraryActions.newGuide(folderId);
    if (!guide) return;
    if (view.kind === 'reusable')
      await attempt(() => api.guides.update(guide.id, { settings: { reusable: true } }));
    goTo(routes.guide(guide.id, { new: '1' }));
  };
  /** A double click makes one guide. */
  const createGuide = () => {
    making.current ??= makeGuide().finally(() => {
      making.current = null;
    });
  };
  const createSample = async () => {
    setMakingSample(true);
    const guide = await attempt(createSampleGuide);
    if (guide) goTo(routes.guide(guide.id));
    else setMakingSample(false);
  };
  // Whoever turns back before the editor shows never left this page.
  useWindowEvent('hashchange', () => {
    if (!window.location.hash.startsWith('#/guide/')) setMakingSample(false);
  });

  const list = () => {
    // The sample is shown in the editor once it is whole, and not as a row before.
    const empty = !loading && (makingSample || !guides.length);
    if (empty && view.kind === 'all' && !search)
      return <Welcome onCreate={createGuide} onSample={createSample} busy={makingSample} />;
    if (loading || guides.length) return <GuideTable onTags={setTagged} />;
    return <EmptyState view={view} searching={search !== ''} onCreate={createGuide} />;
  };

  const dropTarget = useDropTarget(hasFiles, async (event) => {
    const request = await attempt(() => droppedImport(event));
    if (request) setImport(request);
    else if (request === null)
      toast('Drop guide files (.dovra, .flgg), a Word or PDF document, or a screen recording', 'error');
  });

  return (
    <>
      <div className="library" {...dropTarget}>
        <LibraryHeader folderId={folderId} onCreate={createGuide} onImport={setImport} />
        <SelectionBar onTags={setTagged} />
        {list()}
        <div className="library-drop">
          <FileDown size={28} />
          Drop guide files, documents or recordings to import them
        </div>
      </div>
      {tagged && <TagsDialog guideIds={tagged} onClose={() => setTagged(null)} />}
      {importing && <GuideImport request={importing} folderId={folderId} onClose={() => setImport(null)} />}
    </>
  );
}
