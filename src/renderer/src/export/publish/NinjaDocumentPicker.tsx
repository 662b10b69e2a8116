import type { DestinationOption } from '@shared/publish';
import type { NinjaDocumentSelection } from '@shared/publish/ninjaone';
import { FileText, Folder } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { SearchField } from '@/components/ui/SearchField';
import { errorMessage } from '@/lib/errorMessage';
import { DestinationPicker } from './DestinationPicker';
import { FolderTrail, PickList, PickMessage, PickRow } from './PickList';
import { useAnswer } from './useAnswer';

const PAGE = 100;

interface NinjaDocumentPickerProps {
  guideId: string;
  initialWhere: DestinationOption;
  onSelect: (selection: NinjaDocumentSelection, where: DestinationOption) => void;
  onCancel: () => void;
}

/** Browses a knowledge base for the document that a publication will replace. */
export function NinjaDocumentPicker({ guideId, initialWhere, onSelect, onCancel }: NinjaDocumentPickerProps) {
  const [where, setWhere] = useState(initialWhere);
  const [choosing, setChoosing] = useState(false);
  const [path, setPath] = useState<string[]>([]);
  const [view, setView] = useState({ filter: '', shown: PAGE });
  const [selecting, setSelecting] = useState(false);
  const [refusal, setRefusal] = useState<string | null>(null);
  const {
    value: rows = [],
    error,
    loading,
  } = useAnswer(() => api.ninjaone.browse(where.id, path.join('|')), [where.id, path]);
  const filter = view.filter.trim().toLowerCase();
  const matches = rows.filter(({ title }) => title.toLowerCase().includes(filter));

  const open = (next: string[]) => {
    setPath([...next]);
    setView({ filter: '', shown: PAGE });
    setRefusal(null);
  };
  const select = async (id: string) => {
    setSelecting(true);
    setRefusal(null);
    try {
      onSelect(await api.ninjaone.selectDocument(guideId, where.id, path.join('|'), id), where);
    } catch (failure) {
      setRefusal(errorMessage(failure));
    }
    setSelecting(false);
  };

  return (
    <section
      aria-label="Choose NinjaOne document"
      className="pick-box"
      tabIndex={-1}
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return;
        event.stopPropagation();
        if (choosing) setChoosing(false);
        else onCancel();
      }}
    >
      <div className="pick-bar">
        <h4>Choose a document to replace</h4>
        <Button variant="ghost" disabled={selecting} onClick={onCancel}>
          Cancel
        </Button>
      </div>
      <div className="pick-bar">
        <span>{where.title}</span>
        <Button
          aria-label="Change knowledge base"
          disabled={selecting}
          onClick={() => setChoosing(!choosing)}
        >
          {choosing ? 'Done' : 'Change…'}
        </Button>
      </div>
      {choosing ? (
        <DestinationPicker
          target="ninjaone"
          onPick={(option) => {
            setWhere(option);
            open([]);
            setChoosing(false);
          }}
        />
      ) : (
        <>
          <FolderTrail top="Top level" path={path} onChange={open} disabled={selecting} />
          <SearchField
            aria-label="Find document in this folder"
            placeholder="Find in this folder…"
            disabled={loading || selecting}
            value={view.filter}
            onChange={({ target }) => setView({ filter: target.value, shown: PAGE })}
          />
          {(refusal ?? error) && (
            <Notice tone="error" role="alert">
              {refusal ?? error}
            </Notice>
          )}
          <PickList label="NinjaOne documents">
            {matches.slice(0, view.shown).map(({ id, title, folder, kind }) => (
              <PickRow
                key={`${folder} ${id}`}
                aria-label={`${folder ? 'Open folder' : 'Select document'} ${title}`}
                title={title}
                detail={folder ? kind : `${kind} · ID ${id}`}
                icon={folder ? <Folder aria-hidden="true" /> : <FileText aria-hidden="true" />}
                opens={folder}
                disabled={selecting}
                onClick={() => (folder ? open([...path, title]) : select(id))}
              />
            ))}
            {loading && <PickMessage busy>Loading folder…</PickMessage>}
            {!loading && !error && matches.length === 0 && (
              <PickMessage>
                {filter ? 'No matching documents in this folder.' : 'This folder is empty.'}
              </PickMessage>
            )}
          </PickList>
          {matches.length > view.shown && (
            <Button onClick={() => setView({ ...view, shown: view.shown + PAGE })}>
              Show more ({matches.length - view.shown})
            </Button>
          )}
          <div className="pick-bar">
            <small>{selecting ? 'Checking selected document…' : 'Archived documents are hidden.'}</small>
            <Button variant="ghost" disabled={loading || selecting} onClick={() => open(path)}>
              Refresh folder
            </Button>
          </div>
        </>
      )}
    </section>
  );
}
