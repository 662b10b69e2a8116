import './progressBar.css';

interface ProgressBarProps {
  label: string;
  /** How far, from 0 to 1. */
  value: number;
}

export function ProgressBar({ label, value }: ProgressBarProps) {
  const percent = Math.round(Math.min(1, Math.max(0, value)) * 100);
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent}
      className="progress-bar"
    >
      <div style={{ translate: `${percent - 100}%` }} />
    </div>
  );
}
