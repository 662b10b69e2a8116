import { type PublishTarget, targetLabel } from '@shared/publish';
import { useEffect, useState } from 'react';
import { IntegrationIcon } from '@/components/IntegrationIcon';
import { readyTargets } from './usePublishStatus';
import './targetButtons.css';

interface TargetButtonsProps {
  title: string;
  value: PublishTarget | null;
  onChoose: (target: PublishTarget) => void;
  /** The status could not be read. */
  onError?: (error: unknown) => void;
}

/** One button for each target that is ready; nothing at all when none is. */
export function TargetButtons({ title, value, onChoose, onError = () => {} }: TargetButtonsProps) {
  const [connected, setConnected] = useState<PublishTarget[]>([]);
  useEffect(() => void api.publish.status().then(readyTargets).then(setConnected, onError), []);
  if (connected.length === 0) return null;
  return (
    <section aria-label={title} className="option-section">
      <h3>{title}</h3>
      <div className="target-buttons">
        {connected.map((target) => (
          <button key={target} type="button" aria-pressed={target === value} onClick={() => onChoose(target)}>
            <IntegrationIcon target={target} size="sm" />
            {targetLabel(target)}
          </button>
        ))}
      </div>
    </section>
  );
}
