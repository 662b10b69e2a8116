import { Worker } from 'node:worker_threads';
import { PlainError } from '../../errors';
import { unpackLibrary, writeBackup } from './backupFile';

/** What takes long with a large library. */
export const backupWork = { writeBackup, unpackLibrary };

export type BackupWork = typeof backupWork;

export type Outcome = { value: unknown } | { failure: NodeJS.ErrnoException };

/** Has each call done by a thread of its own, so that nobody waits for it but the caller. */
export function inThreads(script: string): BackupWork {
  const call =
    <Args extends unknown[], Result>(name: keyof BackupWork) =>
    (...args: Args) =>
      new Promise<Result>((resolve, reject) => {
        const thread = new Worker(script, { workerData: { name, args } });
        thread.once('error', reject).once('message', (outcome: Outcome) => {
          if ('value' in outcome) return resolve(outcome.value as Result);
          const { failure } = outcome;
          reject(Object.assign(failure.name === 'PlainError' ? new PlainError() : new Error(), failure));
        });
        thread.once('exit', () => reject(new Error('The work was cut off')));
      });
  return { writeBackup: call('writeBackup'), unpackLibrary: call('unpackLibrary') };
}
