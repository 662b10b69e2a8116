import { setTimeout as wait } from 'node:timers/promises';
import type { ServedApi } from '@shared/api';
import { sendRequest } from '../net/request';
import type { TransferUses } from '../transfer';
import type { Transport } from './http';
import { NinjaConnection } from './ninjaone/connection';
import { ninjaOperations } from './ninjaone/operations';
import { publishOperations } from './operations';

export interface PublishUses
  extends Pick<
    TransferUses,
    'db' | 'settings' | 'secrets' | 'ninjaDirectory' | 'notionAddress' | 'changed' | 'settingsChanged'
  > {
  io: Pick<TransferUses['io'], 'openExternal'>;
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

export function createPublishApis(
  uses: PublishUses,
  transport = network,
): Pick<ServedApi, 'publish' | 'ninjaone'> {
  const ninja = new NinjaConnection(uses, transport);
  return { publish: publishOperations(uses, transport, ninja), ninjaone: ninjaOperations(uses.db, ninja) };
}
