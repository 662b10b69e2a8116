import { type Caller, ipcMain } from '@platform';
import { apiMethods, channelName, type ServedApi } from '@shared/api';
import { friendlyMessage } from './errors';

interface CallChecks {
  /** Whether a frame's address belongs to an app page. */
  trusted: (address: string | undefined) => boolean;
  /** The one page that may record the screen; none while there is no main window. */
  mainContentsId: () => number | null;
}

// biome-ignore lint/suspicious/noExplicitAny: each operation has its own arguments
type Run = (...args: any[]) => unknown;

/** The handler of one operation: checks the caller, runs it, and words its failure for the person. */
export function guardedOperation(channel: string, run: Run, onlyMain: boolean, checks: CallChecks) {
  return async (caller: Caller, ...args: unknown[]): Promise<unknown> => {
    if (onlyMain && (caller.sender.id !== checks.mainContentsId() || !caller.frame?.isTop))
      throw new Error('Recording is only available in the main app window.');
    if (!checks.trusted(caller.frame?.url)) {
      const from = caller.frame?.url || 'unknown';
      console.error(`[ipc] ${channel} refused: not called from an app page (${from})`);
      throw new Error('Not allowed');
    }
    try {
      return await run(...args);
    } catch (error) {
      console.error(`[ipc] ${channel} failed:`, error);
      const sentence = friendlyMessage(error);
      throw sentence ? new Error(sentence) : error;
    }
  };
}

export function registerIpc(
  impl: ServedApi,
  trusted: CallChecks['trusted'],
  mainContentsId: CallChecks['mainContentsId'],
): void {
  for (const group of Object.keys(apiMethods) as (keyof typeof apiMethods)[]) {
    const served = impl[group] as Record<string, Run>;
    for (const method of apiMethods[group]) {
      const run = served[method];
      if (!run) throw new Error(`No code serves ${group}.${method}`);
      const channel = channelName(group, method);
      const handler = guardedOperation(channel, run.bind(served), group === 'recording', {
        trusted,
        mainContentsId,
      });
      ipcMain.handle(channel, handler);
    }
  }
}
