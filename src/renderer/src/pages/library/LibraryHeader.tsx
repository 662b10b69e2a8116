import { FolderPlus, Plus, Replace } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { plural } from '@/lib/format';
import { libraryActions } from '@/lib/libraryActions';
import { viewTitle } from '@/lib/libraryView';
import { goTo, routes } from '@/lib/routes';
import { useLibrary } from '@/stores/library';
import type { ImportRequest } from './GuideImport';
import { ImportMenu } from './ImportMenu';
import { replaceInLibrary } from './replaceInLibrary';
import { SearchBox } from './SearchBox';
import { WebsiteButton } from './WebsiteButton';

interface LibraryHeaderProps {
  /** The folder that new guides and folders go into. */
  folderId: string | null;
  onCreate: () => void;
  onImport: (request: ImportRequest) => void;
}

export function LibraryHeader({ folderId, onCreate, onImport }: LibraryHeaderProps) {
  const { view, folders, guides, loading, search, setSearch } = useLibrary();
  return (
    <header className="library-header">
      <div className="library-title">
        <h1>{viewTitle(view, folders)}</h1>
        <span>{!loading && plural(guides.length, 'guide')}</span>
      </div>
      <div className="library-controls">
        <SearchBox value={search} onChange={setSearch} onSearchInside={(text) => goTo(routes.search(text))} />
        <IconButton label="Find and replace" onClick={replaceInLibrary}>
          <Replace />
        </IconButton>
        <ImportMenu onImport={onImport} />
        <WebsiteButton folderId={folderId} />
        <Button onClick={() => libraryActions.newFolder(folderId)}>
          <FolderPlus />
          {folderId ? 'New subfolder' : 'New folder'}
        </Button>
        <Button variant="primary" onClick={onCreate}>
          <Plus />
          {view.kind === 'reusable' ? 'New reusable steps' : 'New guide'}
        </Button>
      </div>
    </header>
  );
}
