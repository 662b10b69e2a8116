import { type PublishStatus, type PublishTarget, targetInfo } from '@shared/publish';
import { Check, ChevronDown, ChevronUp } from 'lucide-react';
import { IntegrationIcon } from '@/components/IntegrationIcon';
import { Button } from '@/components/ui/Button';
import { Pill } from '@/components/ui/Pill';
import { useSettings } from '@/stores/settings';
import { NinjaOneBody } from './ninjaone/NinjaOneBody';
import { summary } from './summary';
import { TargetBody } from './TargetBody';
import { TargetSettings } from './TargetSettings';

interface IntegrationCardProps {
  target: PublishTarget;
  status: PublishStatus;
  open: boolean;
  onToggle: () => void;
  onChanged: () => void;
  /** Given while the integration is being added. */
  onCancel?: () => void;
}

function Readiness({ adding, ready }: { adding: boolean; ready: boolean }) {
  if (adding) return <Pill tone="neutral">Setting up</Pill>;
  if (!ready) return <Pill tone="attention">Needs setup</Pill>;
  return (
    <Pill tone="good">
      <Check aria-hidden="true" size={12} />
      Ready
    </Pill>
  );
}

export function IntegrationCard({
  target,
  status,
  open,
  onToggle,
  onChanged,
  onCancel,
}: IntegrationCardProps) {
  const settings = useSettings(({ settings }) => settings.publish);
  const { label, description } = targetInfo(target);
  const adding = onCancel !== undefined;
  const ready = status.ready[target];
  const saved = status.secrets[target];

  return (
    <section aria-label={label} className="integration-card">
      <header>
        <IntegrationIcon target={target} />
        <div>
          <div className="integration-name">
            <h3>{label}</h3>
            <Readiness adding={adding} ready={ready} />
          </div>
          <p className="integration-summary">{adding ? description : summary(target, settings, ready)}</p>
        </div>
        {!adding && (
          <Button aria-expanded={open} onClick={onToggle}>
            {open ? 'Close' : 'Manage'}
            {open ? <ChevronUp aria-hidden="true" /> : <ChevronDown aria-hidden="true" />}
          </Button>
        )}
      </header>
      {(open || adding) && (
        <div className="integration-body">
          {target === 'ninjaone' ? (
            <NinjaOneBody connected={saved} onChanged={onChanged} onCancel={onCancel} />
          ) : (
            <TargetBody target={target} saved={saved} onChanged={onChanged} onCancel={onCancel}>
              <TargetSettings target={target} saved={saved} />
            </TargetBody>
          )}
        </div>
      )}
    </section>
  );
}
