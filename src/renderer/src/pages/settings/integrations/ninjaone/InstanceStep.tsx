import { isNinjaDomain, NINJA_DOMAINS, NINJA_INSTANCES, NINJA_SAMPLE_HOST } from '@shared/publish/ninjaone';
import { useId } from 'react';
import { inputClass } from '@/components/ui/inputClass';

export interface InstanceChoice {
  /** Of a listed instance, or "other". */
  id: string;
  pasted: string;
}

const OPTIONS = [...NINJA_INSTANCES, { id: 'other', label: 'Another address', host: 'Paste it below' }];

interface InstanceStepProps {
  choice: InstanceChoice;
  /** The origin that the choice gives. */
  host: string | null;
  onChange: (choice: InstanceChoice) => void;
}

export function InstanceStep({ choice, host, onChange }: InstanceStepProps) {
  const name = useId();
  return (
    <div className="integration-opened">
      <p className="settings-row-title">Where do you sign in to NinjaOne?</p>
      <div role="radiogroup" aria-label="NinjaOne instance" className="ninja-instances">
        {OPTIONS.map(({ id, label, host }) => (
          <label key={id}>
            <input
              type="radio"
              name={name}
              checked={id === choice.id}
              onChange={() => onChange({ ...choice, id })}
            />
            {label}
            <small>{host}</small>
          </label>
        ))}
      </div>
      {choice.id === 'other' && (
        <div className="field">
          <input
            // biome-ignore lint/a11y/noAutofocus: it appears because the person chose to type here
            autoFocus
            type="text"
            aria-label="NinjaOne address"
            className={inputClass}
            spellCheck={false}
            placeholder={`e.g. ${NINJA_SAMPLE_HOST}, or paste the address from your browser`}
            value={choice.pasted}
            onChange={({ target }) => onChange({ ...choice, pasted: target.value })}
          />
          {!host && choice.pasted.trim() && (
            <p className="field-error">
              That isn’t a web address. Copy it from your browser while you’re signed in to NinjaOne.
            </p>
          )}
          {host && !isNinjaDomain(host) && (
            <p className="integration-hint">
              <span className="integration-warning">
                This isn’t a {NINJA_DOMAINS.join(' or ')} address. That’s fine if your NinjaOne lives there.
              </span>
            </p>
          )}
        </div>
      )}
      <p className="integration-hint">
        Not sure? It’s the start of the address in your browser when you’re signed in to NinjaOne.
      </p>
    </div>
  );
}
