import { Pill } from './Pill';
import './betaBadge.css';

/** Marks what is new and may still have faults. */
export function BetaBadge() {
  return (
    <Pill tone="progress">
      <span className="beta-badge">Beta</span>
    </Pill>
  );
}
