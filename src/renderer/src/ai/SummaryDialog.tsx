import type { SummaryAnswer } from '@shared/ai/prompts';
import type { Guide } from '@shared/records';
import { Sparkles } from 'lucide-react';
import { useRef, useState } from 'react';
import { toast } from '@/components/dialogs';
import { Button } from '@/components/ui/Button';
import { Modal } from '@/components/ui/Modal';
import { Spinner } from '@/components/ui/Spinner';
import { TextArea } from '@/components/ui/TextArea';
import { TextField } from '@/components/ui/TextField';
import { stepById, useEditor } from '@/editor/store';
import { attempt } from '@/lib/actions';
import { errorMessage } from '@/lib/errorMessage';
import { AiNotReady } from './AiNotReady';
import { applyIntroduction, INTRO_NOTE, writeIntroduction } from './introduction';
import { useAiStatus } from './store';
import './aiDialog.css';

type State =
  { phase: 'idle' | 'working' } | ({ phase: 'ready' } & SummaryAnswer) | { phase: 'error'; message: string };

/** Suggests a title and an introduction from the steps' texts. */
export function SummaryDialog({ guide, onClose }: { guide: Guide; onClose: () => void }) {
  const status = useAiStatus();
  const [state, setState] = useState<State>({ phase: 'idle' });
  const request = useRef<AbortController>(null);
  const working = state.phase === 'working';
  const [applying, setApplying] = useState(false);

  const write = async () => {
    request.current = new AbortController();
    setState({ phase: 'working' });
    const steps = useEditor.getState().flat.flatMap(({ id }) => stepById(id) ?? []);
    try {
      setState({ phase: 'ready', ...(await writeIntroduction(guide, steps, request.current.signal)) });
    } catch (error) {
      setState({ phase: 'error', message: errorMessage(error) });
    }
  };

  const apply = async (suggestion: SummaryAnswer) => {
    setApplying(true);
    const applied = await attempt(async () => {
      await api.versions.create(guide.id, 'Before AI introduction');
      return applyIntroduction(guide, suggestion);
    });
    setApplying(false);
    if (!applied) return;
    toast('Updated the guide title and introduction');
    onClose();
  };

  return (
    <Modal
      title="Write the introduction with AI"
      width={560}
      onClose={() => {
        request.current?.abort();
        onClose();
      }}
      footer={
        <>
          <Button onClick={onClose}>Cancel</Button>
          {status?.ready && state.phase !== 'ready' && (
            <Button variant="primary" disabled={working} onClick={write}>
              {working ? <Spinner /> : <Sparkles />} Write
            </Button>
          )}
          {status?.ready && state.phase === 'ready' && (
            <>
              <Button onClick={write}>Try again</Button>
              <Button variant="primary" disabled={applying} onClick={() => apply(state)}>
                Use this
              </Button>
            </>
          )}
        </>
      }
    >
      {!status?.ready ? (
        <AiNotReady onNavigate={onClose} />
      ) : state.phase === 'ready' ? (
        <div className="ai-dialog">
          <TextField
            label="Title"
            value={state.title}
            onChange={({ target }) => setState({ ...state, title: target.value })}
          />
          <TextArea
            label="Introduction"
            rows={8}
            hint={INTRO_NOTE}
            value={state.intro}
            onChange={({ target }) => setState({ ...state, intro: target.value })}
          />
        </div>
      ) : (
        <div className="ai-dialog">
          <p>
            Dovra sends the step titles and descriptions (no screenshots) to {status.label} and suggests a
            clearer title and a short introduction with prerequisites.
          </p>
          {state.phase === 'error' && (
            <p role="alert" className="ai-dialog-error">
              {state.message}
            </p>
          )}
        </div>
      )}
    </Modal>
  );
}
