import { fileName } from '@shared/fileName';
import type { ImportOptions, ImportPreview, ImportResult } from '@shared/transfer';
import { Download, TriangleAlert } from 'lucide-react';
import { useEffect, useState } from 'react';
import { attempt } from '@/lib/actions';
import { errorMessage } from '@/lib/errorMessage';
import { plural } from '@/lib/format';
import { Button } from '../ui/Button';
import { Modal } from '../ui/Modal';
import { Spinner } from '../ui/Spinner';
import { CandidateList } from './CandidateList';
import { type Destination, firstDestination, targetFolder } from './destination';
import { ImportChoices } from './ImportChoices';
import { tellOutcome } from './tellOutcome';
import './importDialog.css';

interface ImportDialogProps {
  title: string;
  /** Reads the source, once. Null when it is not there: the dialog then closes. */
  load: () => Promise<ImportPreview | null>;
  run: (options: ImportOptions) => Promise<ImportResult>;
  /** A folder to offer for new guides. */
  folderId: string | null;
  confirmLabel?: 'Import' | 'Restore';
  onClose: () => void;
  onDone?: (result: ImportResult) => void;
}

/** The one way for guides from outside into the library: the person chooses which ones and where they go. */
export function ImportDialog({
  title,
  load,
  run,
  folderId,
  confirmLabel = 'Import',
  onClose,
  onDone,
}: ImportDialogProps) {
  const [preview, setPreview] = useState<ImportPreview | null>(null);
  const [failure, setFailure] = useState('');
  const [ticked, setTicked] = useState<ReadonlySet<string>>(new Set());
  const [destination, setDestination] = useState<Destination>('none');
  const [conflict, setConflict] = useState<ImportOptions['conflict']>('copy');
  const [busy, setBusy] = useState(false);

  // Once: an import runs on the guides that the dialog lists.
  useEffect(() => {
    let open = true;
    const show = (found: ImportPreview | null) => {
      if (!open) return;
      if (!found) return onClose();
      setPreview(found);
      setTicked(new Set(found.candidates.map(({ key }) => key)));
      setDestination(firstDestination(found.candidates, folderId));
    };
    load().then(show, (error) => open && setFailure(errorMessage(error)));
    return () => {
      open = false;
    };
  }, []);

  const candidates = preview?.candidates ?? [];
  const chosen = candidates.filter(({ key }) => ticked.has(key));
  const repeats = chosen.filter(({ existingId }) => existingId !== null).length;

  const close = () => {
    if (!busy) onClose();
  };
  const start = async () => {
    setBusy(true);
    const result = await attempt(() =>
      run({
        keys: chosen.map(({ key }) => key),
        folderId: targetFolder(destination, folderId),
        conflict,
      }),
    );
    setBusy(false);
    if (!result) return;
    tellOutcome(result, confirmLabel === 'Restore' ? 'Restored' : 'Imported');
    onDone?.(result);
    onClose();
  };

  const footer = preview && (
    <>
      <Button disabled={busy} onClick={close}>
        Cancel
      </Button>
      <Button variant="primary" disabled={busy || chosen.length === 0} onClick={start}>
        {busy ? <Spinner /> : <Download />}
        {confirmLabel}
        {chosen.length > 0 && ` ${plural(chosen.length, 'guide')}`}
      </Button>
    </>
  );

  return (
    <Modal title={title} width={640} onClose={close} footer={footer}>
      {failure && (
        <p role="alert" className="import-failure">
          {failure}
        </p>
      )}
      {!preview && !failure && (
        <p role="status" className="import-status">
          <Spinner /> Reading…
        </p>
      )}
      {preview && (
        <div className="import-body">
          {preview.errors.map(({ file, message }) => (
            <p key={file} className="import-warning">
              <TriangleAlert aria-hidden="true" />
              <span>
                <strong>{fileName(file)}</strong>: {message}
              </span>
            </p>
          ))}
          {candidates.length === 0 ? (
            <p className="import-status">No guides found.</p>
          ) : (
            <>
              <CandidateList candidates={candidates} ticked={ticked} onChange={setTicked} />
              <ImportChoices
                candidates={candidates}
                folderId={folderId}
                destination={destination}
                onDestination={setDestination}
                repeats={repeats}
                conflict={conflict}
                onConflict={setConflict}
              />
            </>
          )}
        </div>
      )}
    </Modal>
  );
}
