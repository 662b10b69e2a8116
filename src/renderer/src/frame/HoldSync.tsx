import { useEffect } from 'react';
import { useMatch } from 'react-router';
import { recordReportError } from '@/lib/reportErrors';
import { useOpenWork } from '@/stores/openWork';

/**
 * Keeps sync from replacing the open guide under input that is not saved yet. Part of the frame, so that a
 * reloaded page also lifts the hold of the one before it.
 */
export function HoldSync() {
  const working = useOpenWork(({ count }) => count > 0);
  const guideId = useMatch('/guide/:id')?.params.id;
  const held = working && guideId ? guideId : null;
  useEffect(() => {
    api.sync.hold(held).catch((error) => recordReportError('Holding back sync', error));
  }, [held]);
  return null;
}
