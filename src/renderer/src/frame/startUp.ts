import { errorMessage } from '@/lib/errorMessage';
import { recordReportError } from '@/lib/reportErrors';
import { useLibrary } from '@/stores/library';
import { useSettings } from '@/stores/settings';

export type Startup = { status: 'loading' | 'ready' } | { status: 'failed'; failure: string };

const PATIENCE_MS = 15_000;

/**
 * Loads what every page needs. Taking too long shows as a failure, but the loading goes on and may still
 * end well. Answers the function that leaves this run: from then on it shows nothing.
 */
export function startUp(show: (startup: Startup) => void): () => void {
  let current = true;
  const tell = (startup: Startup) => {
    if (current) show(startup);
  };
  const load = async () => {
    await useSettings.getState().load();
    if (!current) return;
    const { sortBy, sortDir } = useSettings.getState().settings.library;
    useLibrary.setState({ sortBy, sortDir });
    await useLibrary.getState().load();
  };

  tell({ status: 'loading' });
  const watchdog = setTimeout(
    () => tell({ status: 'failed', failure: 'Startup is taking longer than expected.' }),
    PATIENCE_MS,
  );
  load()
    .then(() => tell({ status: 'ready' }))
    .catch((error) => {
      recordReportError('App startup', error);
      tell({ status: 'failed', failure: errorMessage(error) });
    })
    .finally(() => clearTimeout(watchdog));
  return () => {
    current = false;
    clearTimeout(watchdog);
  };
}
