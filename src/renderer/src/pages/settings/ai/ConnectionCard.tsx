import { type AiPreferences, providerInfo } from '@shared/ai/types';
import { Check, KeyRound, RefreshCw, Trash2 } from 'lucide-react';
import { useId, useState } from 'react';
import { useAi, useAiStatus } from '@/ai/store';
import { toast } from '@/components/dialogs';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { inputClass } from '@/components/ui/inputClass';
import { LiveInput } from '@/components/ui/LiveInput';
import { Spinner } from '@/components/ui/Spinner';
import { attempt } from '@/lib/actions';
import { errorMessage } from '@/lib/errorMessage';
import { saveSettings } from '@/lib/saveSettings';
import { Card, Row } from '../layout';

/** The key that is typed but not saved. */
interface TypedKey {
  typed: string;
  setTyped: (key: string) => void;
}

export function ConnectionCard({ ai, ...typedKey }: { ai: AiPreferences } & TypedKey) {
  const status = useAiStatus();
  const { provider, needsKey, baseUrl, transcription } = providerInfo(ai.provider);
  const textRow = (
    name: 'baseUrl' | 'transcriptionModel' | 'speechModel',
    title: string,
    description: string,
    placeholder?: string,
  ) => (
    <Row title={title} description={description}>
      <LiveInput
        aria-label={title}
        placeholder={placeholder}
        spellCheck={false}
        className="settings-box-wide"
        value={ai[name]}
        onChange={(text) => saveSettings({ ai: { [name]: text } })}
      />
    </Row>
  );
  return (
    <Card title="Connection">
      {provider !== 'ollama' && (
        <KeyRow optional={!needsKey} stored={Boolean(status?.hasKey)} {...typedKey} />
      )}
      {/* Loaded models and a test's outcome belong to one provider. */}
      <ModelRow key={`model-${provider}`} ai={ai} />
      {textRow('baseUrl', 'Endpoint', `Leave empty for ${baseUrl}.`, baseUrl)}
      {transcription &&
        textRow('transcriptionModel', 'Dictation model', 'Speech-to-text model for voice dictation.')}
      {transcription &&
        textRow('speechModel', 'Voice model', 'Text-to-speech model for AI voiceovers in video exports.')}
      <TestRow key={`test-${provider}`} model={ai.model} />
    </Card>
  );
}

function KeyRow({ optional, stored, typed, setTyped }: { optional: boolean; stored: boolean } & TypedKey) {
  const setKey = async (key: string | null) => {
    await api.ai.setKey(key);
    await useAi.getState().refresh();
  };
  const save = async () => {
    await setKey(typed);
    setTyped('');
    toast('API key saved');
  };
  return (
    <Row
      title={optional ? 'API key (optional)' : 'API key'}
      description={
        stored
          ? 'Saved, encrypted with your Windows account. Dovra never shows it again.'
          : 'Stored encrypted on this PC and only sent to the provider.'
      }
    >
      {stored && (
        <span className="ai-settings-good">
          <KeyRound /> Key saved
        </span>
      )}
      <input
        type="password"
        aria-label="API key"
        autoComplete="off"
        spellCheck={false}
        placeholder={stored ? 'Replace key…' : 'Paste your key'}
        className={`${inputClass} settings-box`}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
      />
      <Button disabled={!typed.trim()} onClick={() => attempt(save)}>
        Save
      </Button>
      {stored && (
        <IconButton label="Remove key" onClick={() => attempt(() => setKey(null))}>
          <Trash2 />
        </IconButton>
      )}
    </Row>
  );
}

function ModelRow({ ai }: { ai: AiPreferences }) {
  const [models, setModels] = useState<string[]>([]);
  const [loading, setLoading] = useState(false);
  const suggestions = useId();
  const load = async () => {
    setLoading(true);
    const names = await attempt(() => api.ai.models());
    if (names) setModels([...new Set(names)]);
    if (names?.length === 0) toast('The provider returned no models');
    setLoading(false);
  };
  return (
    <Row
      title="Model"
      description={
        ai.provider === 'anthropic'
          ? 'Claude models read screenshots well.'
          : 'Pick a model that can read images for screenshot features.'
      }
    >
      <LiveInput
        aria-label="Model"
        placeholder="model name"
        spellCheck={false}
        list={suggestions}
        className="ai-settings-model"
        value={ai.model}
        onChange={(model) => saveSettings({ ai: { model } })}
      />
      <datalist id={suggestions}>
        {models.map((name) => (
          <option key={name} value={name} />
        ))}
      </datalist>
      <IconButton label="Load the provider's models" aria-label="Load models" onClick={load}>
        {loading ? <Spinner /> : <RefreshCw />}
      </IconButton>
    </Row>
  );
}

type TestState = { phase: 'idle' | 'running' } | { phase: 'ok' | 'error'; message: string };

function TestRow({ model }: { model: string }) {
  const status = useAi((state) => state.status);
  const [test, setTest] = useState<TestState>({ phase: 'idle' });
  const running = test.phase === 'running';
  const run = async () => {
    setTest({ phase: 'running' });
    try {
      setTest({ phase: 'ok', message: `Connected. ${model} replied “${await api.ai.test()}”.` });
    } catch (error) {
      setTest({ phase: 'error', message: errorMessage(error) });
    }
  };
  return (
    <Row
      title="Test connection"
      description={
        !('message' in test) && (status?.problem ?? 'Sends a tiny request to check the key and model.')
      }
    >
      {test.phase === 'ok' && (
        <span role="status" className="ai-settings-good">
          <Check /> <span>{test.message}</span>
        </span>
      )}
      {test.phase === 'error' && (
        <span role="alert" className="ai-settings-failure">
          {test.message}
        </span>
      )}
      <Button disabled={running || !status?.ready} onClick={run}>
        {running && <Spinner />} Test
      </Button>
    </Row>
  );
}
