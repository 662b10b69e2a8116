import type { SyncStatus } from '@shared/cloud/sync';
import type { GuideSummary } from '@shared/records';
import { useEffect, useState } from 'react';
import { coalesced } from '@/lib/coalesced';
import { errorMessage } from '@/lib/errorMessage';
import { useApiEvent } from '@/lib/useApiEvent';
import { useInterval } from '@/lib/useInterval';
import { useSettings } from '@/stores/settings';

/** What the service told last stays while it is out of reach. */
function keepListed(last: SyncStatus | null, next: SyncStatus): SyncStatus {
  if (next.listed || !next.ready || !last?.listed) return next;
  const { running, lastRunAt, lastError } = next;
  return { ...last, running, lastRunAt, lastError };
}

/** The sync status and the library's guides, kept fresh while the page is shown. */
export function useSyncStatus() {
  const auto = useSettings(({ settings }) => settings.backup.cloudSync);
  const [status, setStatus] = useState<SyncStatus | null>(null);
  const [problem, setProblem] = useState('');
  const [removed, setRemoved] = useState<string[]>([]);
  const [library, setLibrary] = useState<GuideSummary[] | null>(null);

  async function load(): Promise<SyncStatus | undefined> {
    try {
      const next = await api.sync.status();
      setStatus((last) => keepListed(last, next));
      setProblem('');
      // The core reports each title only once.
      setRemoved((known) => [...new Set([...known, ...next.removed])]);
      setLibrary(await api.guides.list({ folderId: 'all' }));
      return next;
    } catch (error) {
      setProblem(errorMessage(error));
    }
  }
  useEffect(() => void load(), [auto]);
  useInterval(load, 30_000);
  // A sync that brings hundreds of guides announces each of them.
  const [follow] = useState(() => coalesced(async () => void (await load())));
  useApiEvent('library-changed', follow);

  return { status, problem, library, removed, dismissRemoved: () => setRemoved([]), load };
}
