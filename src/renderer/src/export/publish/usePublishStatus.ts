import { PUBLISH_TARGETS, type PublishStatus, type PublishTarget } from '@shared/publish';
import type { Guide } from '@shared/records';
import { useEffect, useState } from 'react';
import { errorMessage } from '@/lib/errorMessage';

export const readyTargets = ({ ready }: PublishStatus): PublishTarget[] =>
  PUBLISH_TARGETS.map(({ target }) => target).filter((target) => ready[target]);

/** The wanted target if it is ready, else the one the guide went to last, else the first that is ready. */
function firstTarget(status: PublishStatus, { settings: { published } }: Guide, wanted: PublishTarget) {
  const at = (target: PublishTarget) => published[target]?.at ?? '';
  const [latest] = (Object.keys(published) as PublishTarget[]).sort((a, b) => at(b).localeCompare(at(a)));
  return [wanted, latest].find((target) => target && status.ready[target]) ?? readyTargets(status)[0] ?? null;
}

interface StatusCheck {
  status: PublishStatus | null;
  target: PublishTarget | null;
  error: string | null;
  checking: boolean;
}

/** Asks which targets are ready, again whenever the guide is loaded anew, and settles on one target. */
export function usePublishStatus(guide: Guide, wanted: PublishTarget) {
  const [state, setState] = useState<StatusCheck>({
    status: null,
    target: null,
    error: null,
    checking: true,
  });

  async function check(): Promise<void> {
    setState((now) => ({ ...now, checking: true }));
    try {
      const status = await api.publish.status();
      setState(({ target }) => ({
        status,
        target: target ?? firstTarget(status, guide, wanted),
        error: null,
        checking: false,
      }));
    } catch (error) {
      setState((now) => ({ ...now, error: errorMessage(error), checking: false }));
    }
  }
  useEffect(() => void check(), [guide]);

  return { ...state, check };
}
