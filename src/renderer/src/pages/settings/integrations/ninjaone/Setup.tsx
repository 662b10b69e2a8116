import {
  lacksOrganization,
  NINJA_INSTANCES,
  type NinjaConnectRequest,
  ninjaHost,
} from '@shared/publish/ninjaone';
import { useEffect, useState } from 'react';
import { Button } from '@/components/ui/Button';
import { useSettings } from '@/stores/settings';
import { ConnectStep } from './ConnectStep';
import { type InstanceChoice, InstanceStep } from './InstanceStep';
import { type SetupStep, StepDots } from './StepDots';
import { Where } from './Where';

interface SetupProps {
  step: SetupStep;
  setStep: (step: SetupStep) => void;
  connected: boolean;
  onCancel?: () => void;
  onConnected: () => void;
  onDone: () => void;
}

function savedChoice(saved: string): InstanceChoice {
  const listed = NINJA_INSTANCES.find(({ host }) => `https://${host}` === saved);
  if (listed || !saved) return { id: listed?.id ?? 'us', pasted: '' };
  return { id: 'other', pasted: saved.replace(/^https:\/\//, '') };
}

export function Setup({ step, setStep, connected, onCancel, onConnected, onDone }: SetupProps) {
  const settings = useSettings(({ settings }) => settings.publish.ninjaone);
  const [choice, setChoice] = useState(() => savedChoice(settings.host));
  const [keys, setKeys] = useState<Omit<NinjaConnectRequest, 'host'>>({
    auth: settings.auth,
    clientId: '',
    clientSecret: '',
  });
  const host = ninjaHost(NINJA_INSTANCES.find(({ id }) => id === choice.id)?.host ?? choice.pasted);

  useEffect(() => {
    api.ninjaone.clientId().then(
      (saved) => setKeys((now) => ({ ...now, clientId: now.clientId || saved })),
      // The person can paste it again.
      () => {},
    );
  }, []);

  return (
    <>
      <StepDots step={step} />
      {step === 'instance' && (
        <form
          onSubmit={(event) => {
            event.preventDefault();
            setStep('connect');
          }}
        >
          <InstanceStep choice={choice} host={host} onChange={setChoice} />
          <div className="integration-actions">
            {onCancel && <Button onClick={onCancel}>Cancel</Button>}
            <Button type="submit" variant="primary" disabled={!host}>
              Next
            </Button>
          </div>
        </form>
      )}
      {step === 'connect' && host && (
        <ConnectStep
          request={{ ...keys, host }}
          set={(patch) => setKeys((now) => ({ ...now, ...patch }))}
          connected={connected}
          onBack={() => setStep('instance')}
          onConnected={onConnected}
        />
      )}
      {step === 'where' && (
        <>
          <Where />
          <div className="integration-actions">
            <Button onClick={() => setStep('connect')}>Back</Button>
            <Button variant="primary" disabled={lacksOrganization(settings)} onClick={onDone}>
              Done
            </Button>
          </div>
        </>
      )}
    </>
  );
}
