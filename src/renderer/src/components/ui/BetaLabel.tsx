import './betaLabel.css';

export const BetaLabel = () => <span className="beta-label">Beta</span>;
