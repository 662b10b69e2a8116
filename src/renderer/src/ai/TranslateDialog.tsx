import type { Guide } from '@shared/records';
import { useId, useState } from 'react';
import { Button } from '@/components/ui/Button';
import { Modal } from '@/components/ui/Modal';
import { ProgressBar } from '@/components/ui/ProgressBar';
import { TextField } from '@/components/ui/TextField';
import { errorMessage } from '@/lib/errorMessage';
import { plural } from '@/lib/format';
import { goTo, routes } from '@/lib/routes';
import { AiNotReady } from './AiNotReady';
import { useAiStatus } from './store';
import { type Translation, translateGuide } from './translateGuide';
import { useAbort } from './useAbort';
import './aiDialog.css';

const LANGUAGES = [
  'English',
  'Spanish',
  'French',
  'German',
  'Portuguese (Brazil)',
  'Italian',
  'Dutch',
  'Polish',
  'Swedish',
  'Japanese',
  'Korean',
  'Chinese (Simplified)',
  'Arabic',
  'Hindi',
  'Turkish',
  'Ukrainian',
];

type State =
  | { phase: 'setup' }
  | { phase: 'working'; done: number; total: number }
  | ({ phase: 'done' } & Translation)
  | { phase: 'error'; message: string };

export function TranslateDialog({ guideId, onClose }: { guideId: string; onClose: () => void }) {
  const status = useAiStatus();
  const [language, setLanguage] = useState('');
  const [state, setState] = useState<State>({ phase: 'setup' });
  const run = useAbort();
  const suggestions = useId();
  const target = language.trim();
  const working = state.phase === 'working';

  const translate = async () => {
    const signal = run.start();
    const onProgress = (done: number, total: number) => setState({ phase: 'working', done, total });
    onProgress(0, 1);
    try {
      setState({ phase: 'done', ...(await translateGuide(guideId, target, { signal, onProgress })) });
    } catch (error) {
      setState(signal.aborted ? { phase: 'setup' } : { phase: 'error', message: errorMessage(error) });
    }
  };

  const open = (copy: Guide) => {
    onClose();
    goTo(routes.guide(copy.id));
  };

  const footer =
    state.phase === 'done' ? (
      <>
        <Button onClick={onClose}>Close</Button>
        <Button variant="primary" onClick={() => open(state.copy)}>
          Open translation
        </Button>
      </>
    ) : (
      <>
        <Button key={state.phase} onClick={working ? run.stop : onClose}>
          Cancel
        </Button>
        {status?.ready && (
          <Button variant="primary" disabled={working || !target} onClick={translate}>
            Translate
          </Button>
        )}
      </>
    );

  function body() {
    if (!status?.ready) return <AiNotReady onNavigate={onClose} />;
    if (state.phase === 'done') {
      const { copy, missing, steps, lacksIntroduction } = state;
      const left = [
        lacksIntroduction && 'the introduction',
        missing > 0 && `${missing} of ${plural(steps, 'step')}`,
      ].filter(Boolean);
      return (
        <p role="status">
          Created “{copy.title}”.
          {left.length > 0 && ` Not translated, or only in part: ${left.join(' and ')}.`}
        </p>
      );
    }
    if (state.phase === 'working') {
      const { done, total } = state;
      return (
        <>
          <p role="status">Translating…{total > 1 && ` part ${Math.min(done + 1, total)} of ${total}`}</p>
          <ProgressBar label="Translating" value={done / total} />
        </>
      );
    }
    return (
      <>
        <p>
          Creates a translated copy of this guide. Screenshots, structure, formatting and [[placeholders]]
          stay as they are; your original isn't changed.
        </p>
        <TextField
          autoFocus
          label="Language"
          placeholder="Select language"
          list={suggestions}
          value={language}
          onChange={({ target }) => setLanguage(target.value)}
        />
        <datalist id={suggestions}>
          {LANGUAGES.map((name) => (
            <option key={name} value={name} />
          ))}
        </datalist>
        {state.phase === 'error' && (
          <p role="alert" className="ai-dialog-error">
            {state.message}
          </p>
        )}
      </>
    );
  }

  return (
    <Modal title="Translate guide" width={480} onClose={() => working || onClose()} footer={footer}>
      <div className="ai-dialog">{body()}</div>
    </Modal>
  );
}
