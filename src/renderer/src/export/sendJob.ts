import type { ExportJob } from '@shared/export/job';
import { ExportCancelled } from './cancelled';

/** Has the core write or print a job, which it gives up as soon as the signal says so. */
export async function sendJob<T>(
  send: (job: ExportJob) => Promise<T | null>,
  job: ExportJob,
  signal?: AbortSignal,
): Promise<T> {
  const id = crypto.randomUUID();
  const cancel = () => {
    api.export.cancel(id).catch(() => {});
  };
  signal?.addEventListener('abort', cancel);
  try {
    const answer = await send({ ...job, id });
    if (answer === null) throw new ExportCancelled();
    return answer;
  } finally {
    signal?.removeEventListener('abort', cancel);
  }
}
