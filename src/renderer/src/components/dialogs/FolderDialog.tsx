import { Inbox } from 'lucide-react';
import { useState } from 'react';
import { useLibrary } from '@/stores/library';
import { FolderTree } from '../folderTree/FolderTree';
import { Button } from '../ui/Button';
import type { FolderRequest } from '.';
import { QuestionDialog } from './QuestionDialog';
import './folderDialog.css';

export function FolderDialog({ options, resolve }: FolderRequest) {
  const folders = useLibrary((library) => library.folders);
  const [folderId, setFolderId] = useState<string | null>(null);

  return (
    <QuestionDialog
      title={options.title}
      onCancel={() => resolve(null)}
      answer={
        <Button variant="primary" onClick={() => resolve({ folderId })}>
          Move here
        </Button>
      }
    >
      <button
        type="button"
        className="folder-top-level"
        aria-pressed={folderId === null}
        onClick={() => setFolderId(null)}
      >
        <Inbox aria-hidden="true" />
        Top level (no folder)
      </button>
      <FolderTree
        label="Folders"
        folders={folders}
        selectedId={folderId}
        onSelect={setFolderId}
        excludeId={options.excludeId}
        expandAll
      />
      {!folders.length && <p className="folder-none">No folders yet.</p>}
    </QuestionDialog>
  );
}
