import { countSteps, type ImportDraft } from '@shared/docimport/draft';
import { FileText, Video } from 'lucide-react';
import { useEffect, useMemo } from 'react';
import { useStore } from 'zustand';
import { useAiStatus } from '@/ai/store';
import { BetaBadge } from '@/components/ui/BetaBadge';
import { Button } from '@/components/ui/Button';
import { Modal } from '@/components/ui/Modal';
import { Notice } from '@/components/ui/Notice';
import { Select } from '@/components/ui/Select';
import { Spinner } from '@/components/ui/Spinner';
import { TextField } from '@/components/ui/TextField';
import { plural } from '@/lib/format';
import { AiChoices } from './AiChoices';
import { DraftSteps } from './DraftSteps';
import type { DocumentSource } from './documentSource';
import { type ImportProps, ImportSession, type ImportState } from './importSession';
import { type ImportMode, SENSITIVITY } from './readDraft';
import './importDocument.css';

interface ImportDocumentDialogProps {
  source: DocumentSource;
  /** Null for the top level. */
  folderId: string | null;
  onClose: () => void;
}

export function ImportDocumentDialog({ source, folderId, onClose }: ImportDocumentDialogProps) {
  // Only another file starts the import over.
  const session = useMemo(() => new ImportSession(source, folderId, onClose), [source]);
  const state = useStore(session.store);
  const ai = useAiStatus();
  const { phase, found } = state;
  const ready = phase === 'ready' && found;
  const isVideo = session.mode !== 'document';

  useEffect(() => {
    session.open();
    return () => session.dispose();
  }, [session]);

  return (
    <Modal
      title="Turn a document into a guide"
      width={680}
      onClose={() => session.abort()}
      footer={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button variant="primary" disabled={!ready} onClick={() => session.create(ai)}>
            {phase === 'creating' && <Spinner />}
            Create guide
          </Button>
        </>
      }
    >
      <div className="doc-import">
        {isVideo && (
          <p className="doc-import-note">
            <BetaBadge /> Making a guide from a recording is new. Read through the steps before you share the
            guide, and send an error report from Settings if something is off.
          </p>
        )}
        <p className="doc-import-file">
          {isVideo ? <Video size={16} /> : <FileText size={16} />}
          <strong>{source.name}</strong>
          {ready && <span>{summary(found.draft, session.mode)}</span>}
        </p>
        {(phase === 'reading' || phase === 'creating') && <Progress {...state.progress} />}
        {phase === 'error' && (
          <Notice tone="error" role="alert">
            {state.error}
          </Notice>
        )}
        {phase === 'error' && found && (
          <Button className="doc-import-back" onClick={() => session.set({ phase: 'ready' })}>
            Back
          </Button>
        )}
        {ready && (
          <>
            {found.leftOut && <Notice tone="warning">{found.leftOut}</Notice>}
            <DraftSettings state={state} session={session} />
            <DraftSteps steps={found.draft.steps} images={found.images} />
            <AiChoices state={state} session={session} ai={ai} />
          </>
        )}
      </div>
    </Modal>
  );
}

function summary(draft: ImportDraft, mode: ImportMode): string {
  const steps = plural(countSteps(draft), mode === 'clicks' ? 'click' : 'step');
  const pictures = draft.steps.filter(({ image }) => image !== null).length;
  return pictures ? `Found ${steps}, ${plural(pictures, 'screenshot')}` : `Found ${steps}`;
}

function Progress({ label, done, total }: ImportState['progress']) {
  return (
    <p role="status" aria-label="Import progress" className="doc-import-progress">
      <Spinner />
      {total > 1 ? `${label} (${Math.min(done + 1, total)} of ${total})` : `${label}…`}
    </p>
  );
}

function DraftSettings({ state, session }: ImportProps) {
  return (
    <>
      <TextField
        label="Guide title"
        value={state.title}
        onChange={(event) => session.set({ title: event.target.value })}
      />
      {session.mode === 'clicks' && (
        <p className="doc-import-hint">
          Dovra logged your clicks while recording. Each click is a step, with the click marked on its
          screenshot and the control named. Typing wasn’t logged, so add typed steps by hand.
        </p>
      )}
      {session.mode === 'scenes' && (
        <div className="doc-import-sensitivity">
          A new step when the screen changes
          <Select
            aria-label="Sensitivity"
            value={state.sensitivity}
            onChange={(event) => session.read(Number(event.target.value))}
          >
            {SENSITIVITY.map(({ label }, index) => (
              <option key={label} value={index}>
                {label}
              </option>
            ))}
          </Select>
        </div>
      )}
    </>
  );
}
