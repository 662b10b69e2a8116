import { ExportCancelled, stopIfCancelled } from './cancelled';

/** Has the core write, print or publish something, which it gives up as soon as the signal says so. */
export async function sendJob<Job extends { id?: string }, T>(
  send: (job: Job) => Promise<T | null>,
  job: Job,
  signal?: AbortSignal,
): Promise<T> {
  stopIfCancelled(signal);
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
