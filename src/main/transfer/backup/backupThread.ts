import { parentPort, workerData } from 'node:worker_threads';
import { type BackupWork, backupWork } from './backupWork';

interface Call {
  name: keyof BackupWork;
  args: unknown[];
}

const { name, args }: Call = workerData;
const work = backupWork[name] as (...args: unknown[]) => Promise<unknown>;
parentPort!.postMessage(await work(...args));
