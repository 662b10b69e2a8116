import { installUpdate, useUpdateState } from '@/lib/useUpdateState';
import { Button } from '../ui/Button';
import { Spinner } from '../ui/Spinner';
import './updateNotice.css';

/** In the sidebar while a new version downloads or waits. */
export function UpdateNotice() {
  const { state } = useUpdateState();
  if (state?.status !== 'downloading' && state?.status !== 'ready') return null;
  const version = state.available ? `Dovra ${state.available}` : 'A new version';
  return (
    <div role="status" className="update-notice">
      {state.status === 'downloading' ? (
        <>
          <Spinner size={14} />
          <span>
            {version} is downloading… {Math.round(state.percent ?? 0)}%
          </span>
        </>
      ) : (
        <>
          <span>{version} is ready</span>
          <Button variant="primary" onClick={installUpdate}>
            Restart and update
          </Button>
        </>
      )}
    </div>
  );
}
