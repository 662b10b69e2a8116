import type { Caller, IpcMain } from '../types';

type Handler = Parameters<IpcMain['handle']>[1];
type Listener = Parameters<IpcMain['on']>[1];

const handlers = new Map<string, Handler>();
const listeners = new Map<string, Set<Listener>>();

export const ipcMain: IpcMain = {
  handle(channel, handler) {
    if (handlers.has(channel)) throw new Error(`Channel ${channel} has a handler already`);
    handlers.set(channel, handler);
  },
  on(channel, listener) {
    const all = listeners.get(channel) ?? new Set();
    listeners.set(channel, all.add(listener));
  },
};

export async function serveRequest(channel: string, caller: Caller, args: unknown[]): Promise<unknown> {
  const handler = handlers.get(channel);
  if (!handler) throw new Error(`Nothing answers on channel ${channel}`);
  return handler(caller, ...args);
}

export function hearNotice(channel: string, caller: Caller, args: unknown[]): void {
  for (const listener of listeners.get(channel) ?? []) {
    try {
      listener(caller, ...args);
    } catch (error) {
      console.error(`[platform] A listener of channel ${channel} failed`, error);
    }
  }
}
