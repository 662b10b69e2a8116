import { Spinner } from './Spinner';
import './updatingBadge.css';

/** Lies over a preview while a newer one is made. */
export function UpdatingBadge() {
  return (
    <div role="status" className="updating-badge">
      <Spinner size={14} /> Updating preview…
    </div>
  );
}
