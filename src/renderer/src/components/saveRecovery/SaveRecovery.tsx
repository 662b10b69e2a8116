import { useEffect, useState } from 'react';
import { plural } from '@/lib/format';
import { leavePage } from '@/lib/pageExit';
import { recordReportError } from '@/lib/reportErrors';
import { useWindowEvent } from '@/lib/useWindowEvent';
import { dropArrivedEdits, retryEdits, type UnsavedEdit, useSaveRecovery } from '@/stores/unsavedEdits';
import { Button } from '../ui/Button';
import { UnsavedEditsDialog } from './UnsavedEditsDialog';
import './saveRecovery.css';

/** Stands along the bottom of every page while typed text could not be saved. */
export function SaveRecovery() {
  const { entries } = useSaveRecovery();
  const [checked, setChecked] = useState(false);
  const failed = [...entries].filter(([, edit]) => edit.error !== undefined);

  useEffect(() => {
    dropArrivedEdits()
      .catch((error) => recordReportError('Checking drafts', error))
      .finally(() => setChecked(true));
  }, []);

  useWindowEvent('pagehide', leavePage);
  // What a page sends while it is taken down can get lost. This question comes before, and the page may stay.
  useWindowEvent('beforeunload', () => {
    const field = document.activeElement as HTMLElement | null;
    leavePage();
    field?.focus();
  });

  return checked && failed.length > 0 && <Banner failed={failed} />;
}

function Banner({ failed }: { failed: [string, UnsavedEdit][] }) {
  const { storageError } = useSaveRecovery();
  const [retrying, setRetrying] = useState(false);
  const [reviewing, setReviewing] = useState(false);
  const retry = async () => {
    setRetrying(true);
    await retryEdits();
    setRetrying(false);
  };
  return (
    <>
      <div role="alert" aria-label="Unsaved edits" className="save-recovery">
        <span>
          {plural(failed.length, 'edit')} could not be saved.{' '}
          {storageError
            ? 'Keep the app open: draft recovery could not be written to disk.'
            : 'Drafts are kept on this PC until saved or discarded.'}
        </span>
        <Button disabled={retrying} onClick={retry}>
          {retrying ? 'Retrying…' : 'Retry saving'}
        </Button>
        <Button onClick={() => setReviewing(true)}>Review drafts</Button>
      </div>
      {reviewing && (
        <UnsavedEditsDialog edits={failed} retrying={retrying} onClose={() => setReviewing(false)} />
      )}
    </>
  );
}
