import { toast } from '@/components/dialogs';
import { stopIfCancelled } from './cancelled';

const POLL_MS = 150;
const LABEL = 'Blurring sensitive info';

export interface ScanWait {
  signal?: AbortSignal;
  /** Called only while there is something to wait for. */
  onProgress?: (done: number, total: number, label: string) => void;
}

/**
 * Resolves once the guide's queued scans have added their blurs; throws `ExportCancelled` when the signal aborts.
 * Whatever takes pictures out of the application calls this before it reads the steps.
 */
export async function waitForScans(guideId: string, { signal, onProgress }: ScanWait = {}): Promise<void> {
  let total = 0;
  for (;;) {
    stopIfCancelled(signal);
    const left = await api.steps.queuedScans(guideId);
    if (left === 0) return;
    total = Math.max(total, left);
    onProgress?.(total - left, total, LABEL);
    await new Promise((resolve) => setTimeout(resolve, POLL_MS));
  }
}

/** For actions that have no progress display of their own. */
export async function waitForScansWithToast(guideIds: readonly string[]): Promise<void> {
  let told = false;
  const onProgress = () => {
    if (!told) toast(`${LABEL}…`);
    told = true;
  };
  for (const id of guideIds) await waitForScans(id, { onProgress });
}
