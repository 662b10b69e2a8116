import { parentPort, workerData } from 'node:worker_threads';
import { type BackupWork, backupWork, type Outcome } from './backupWork';

interface Call {
  name: keyof BackupWork;
  args: unknown[];
}

const { name, args }: Call = workerData;
const work = backupWork[name] as (...args: unknown[]) => Promise<unknown>;
const outcome: Outcome = await work(...args).then(
  (value) => ({ value }),
  // SQLite's errors would cross as plain objects without their message.
  ({ name, message, stack, code, path }) => ({ failure: { name, message, stack, code, path } }),
);
parentPort!.postMessage(outcome);
