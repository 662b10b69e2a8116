import { AI_PROVIDERS, type AiPreferences } from '@shared/ai/types';
import { Lock, Shield } from 'lucide-react';
import { useId, useState } from 'react';
import { InstructionsField } from '@/ai/InstructionsField';
import { LiveInput } from '@/components/ui/LiveInput';
import { saveSettings } from '@/lib/saveSettings';
import { useSettings } from '@/stores/settings';
import { Card, PageHeader, Row } from '../layout';
import { SelectField } from '../SelectField';
import { ToggleRow } from '../ToggleRow';
import { ConnectionCard } from './ConnectionCard';
import './aiSettings.css';

const TONES = [
  ['neutral', 'Clear and neutral'],
  ['friendly', 'Friendly'],
  ['formal', 'Formal'],
] as const;

const EXAMPLE = `e.g. Call the product “Acme Portal”, never “the system”.
Say “select” instead of “click”. Use US spelling.
Readers are new employees, so keep sentences short.`;

export function AiSettings() {
  const ai = useSettings(({ settings }) => settings.ai);
  // Held here, so that it outlasts a provider that has no key row.
  const [typed, setTyped] = useState('');
  return (
    <>
      <PageHeader
        title="AI"
        description="Bring your own AI provider (or run one locally with Ollama). Keys are encrypted on this PC and only sent to the provider you choose."
      />
      <Providers chosen={ai.provider} />
      {ai.provider !== 'none' && (
        <>
          <ConnectionCard ai={ai} typed={typed} setTyped={setTyped} />
          <StyleCard ai={ai} />
        </>
      )}
    </>
  );
}

function Providers({ chosen }: { chosen: AiPreferences['provider'] }) {
  const name = useId();
  return (
    <Card title="Provider" className="settings-card-bare">
      <div role="radiogroup" aria-label="AI provider" className="ai-settings-providers">
        {AI_PROVIDERS.map(({ provider, label, description, model, local }) => (
          <label key={provider}>
            {/* A click tells of the chosen card too, which a change does not. */}
            <input
              type="radio"
              name={name}
              checked={provider === chosen}
              onClick={() => saveSettings({ ai: { provider, model, baseUrl: '' } })}
              readOnly
            />
            <strong>
              {label}{' '}
              {local && provider !== 'none' && <Lock role="img" aria-label="Runs locally" size={12} />}
            </strong>
            <span>{description}</span>
          </label>
        ))}
      </div>
    </Card>
  );
}

function StyleCard({ ai }: { ai: AiPreferences }) {
  return (
    <Card title="Privacy and style">
      <ToggleRow
        title="Send screenshots"
        description={
          <>
            <Shield size={12} className="ai-settings-shield" /> Screenshots are sent with every blur and
            redaction already burned in. Turn off to send text only.
          </>
        }
        checked={ai.sendScreenshots}
        onChange={(sendScreenshots) => saveSettings({ ai: { sendScreenshots } })}
      />
      <Row title="Writing language" description="Leave empty to match each guide's language.">
        <LiveInput
          aria-label="Writing language"
          placeholder="e.g. English, Deutsch"
          className="settings-box"
          value={ai.language}
          onChange={(language) => saveSettings({ ai: { language } })}
        />
      </Row>
      <Row title="Tone">
        <SelectField
          label="Tone"
          value={ai.tone}
          options={TONES}
          onChange={(tone) => saveSettings({ ai: { tone } })}
        />
      </Row>
      <div className="settings-row ai-settings-instructions">
        <div>
          <div className="settings-row-title">Custom instructions</div>
          <div className="settings-row-description">
            Sent with every AI writing request: step writer, introductions, writing tools and translation. Use
            it for product names, words to use or avoid, and who reads your guides. Each guide can add its own
            in Guide settings.
          </div>
        </div>
        <InstructionsField
          label="Custom instructions"
          placeholder={EXAMPLE}
          value={ai.instructions}
          onSave={(instructions) => useSettings.getState().update({ ai: { instructions } })}
        />
      </div>
    </Card>
  );
}
