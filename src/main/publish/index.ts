import { setTimeout as wait } from 'node:timers/promises';
import type { ServedApi } from '@shared/api';
import type { AppSettings } from '@shared/settings';
import type { KeyStore } from '../ai/keys';
import type { Db } from '../db/database';
import { sendRequest } from '../net/request';
import type { SettingsStore } from '../settings';
import type { Transport } from './http';
import { NinjaConnection } from './ninjaone/connection';
import { ninjaOperations } from './ninjaone/operations';
import { publishOperations } from './operations';

export interface PublishUses {
  db: Db;
  settings: SettingsStore;
  secrets: KeyStore;
  ninjaDirectory: KeyStore;
  notionAddress: string;
  changed: () => void;
  settingsChanged: (next: AppSettings) => void;
  openExternal: (address: string) => Promise<void>;
}

/** A picture can travel for long, and a busy site can take a minute to store it. */
const MAX_SILENCE_MS = 3 * 60_000;

export const network: Transport = {
  // Many web hosts turn away requests that name no user agent.
  fetch: (url, request) =>
    sendRequest(url, {
      ...request,
      headers: { 'user-agent': 'Dovra', ...request.headers },
      silenceMs: MAX_SILENCE_MS,
    }),
  wait: (ms, signal) => wait(ms, undefined, { signal }),
};

export type PublishApi = Pick<ServedApi, 'publish' | 'ninjaone'>;

export function createPublishApi(uses: PublishUses, transport = network): PublishApi {
  const ninja = new NinjaConnection(uses, transport);
  return { publish: publishOperations(uses, transport, ninja), ninjaone: ninjaOperations(uses.db, ninja) };
}
