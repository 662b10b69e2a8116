import { Folder } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { FolderTrail, PickList, PickMessage, PickRow } from '@/export/publish/PickList';
import { useAnswer } from '@/export/publish/useAnswer';

interface FolderBrowserProps {
  where: string;
  start: string[];
  onPick: (path: string[]) => void;
}

export function FolderBrowser({ where, start, onPick }: FolderBrowserProps) {
  const [path, setPath] = useState(start);
  const {
    value: names,
    error,
    loading,
  } = useAnswer(() => api.ninjaone.folders(where, path.join('|')), [where, path]);
  return (
    <div className="pick-box">
      <div className="pick-bar">
        <FolderTrail top="Knowledge base" path={path} onChange={setPath} />
        <Button onClick={() => onPick(path)}>Use this folder</Button>
      </div>
      {error && (
        <Notice tone="error" role="alert">
          {error}
        </Notice>
      )}
      <PickList label="Folders">
        {loading && <PickMessage busy>Loading…</PickMessage>}
        {names?.map((name) => (
          <PickRow
            key={name}
            title={name}
            icon={<Folder aria-hidden="true" />}
            onClick={() => setPath([...path, name])}
          />
        ))}
        {names?.length === 0 && <PickMessage>No folders here yet.</PickMessage>}
      </PickList>
    </div>
  );
}
