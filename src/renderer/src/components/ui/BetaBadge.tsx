import './betaBadge.css';

export function BetaBadge() {
  return <span className="beta-badge">Beta</span>;
}
