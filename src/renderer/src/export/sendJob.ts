import type { ExportJob } from '@shared/export/job';
import { stopIfCancelled } from './cancelled';

/** Has the core write or print a job, which it gives up as soon as the signal says so. */
export async function sendJob<T>(
  send: (job: ExportJob) => Promise<T>,
  job: ExportJob,
  signal?: AbortSignal,
): Promise<T> {
  const id = crypto.randomUUID();
  const cancel = () => {
    api.export.cancel(id).catch(() => {});
  };
  signal?.addEventListener('abort', cancel);
  try {
    return await send({ ...job, id });
  } catch (error) {
    stopIfCancelled(signal);
    throw error;
  } finally {
    signal?.removeEventListener('abort', cancel);
  }
}
