import {
  type DestinationOption,
  type PublishedRecord,
  type PublishJob,
  type PublishResult,
  type PublishSettings,
  type PublishTarget,
  targetLabel,
} from '@shared/publish';
import { type Transport, unreadableAnswer } from '../http';

export interface PublishContext extends Transport {
  settings: PublishSettings;
  secret: string;
  notionApi: string;
}

/** Lives for one operation. */
export interface PublishClient {
  /** Answers the account's name. */
  test(): Promise<string>;
  destinations(query: string, refresh?: boolean): Promise<DestinationOption[]>;
  /** `previous` is null for a new page. */
  publish(job: PublishJob, previous: PublishedRecord | null): Promise<PublishResult>;
}

/** An answer without an id made nothing. */
export function idOf(target: PublishTarget, { id }: { id?: string | number }): string {
  if (!id) throw unreadableAnswer(target);
  return String(id);
}

/** Sends what a page still lacks. A page that Cancel leaves without it is recorded, and the person is told. */
export async function complete(
  { signal }: Transport,
  target: PublishTarget,
  page: PublishResult,
  send: () => Promise<void>,
): Promise<PublishResult> {
  try {
    await send();
    return page;
  } catch (error) {
    if (!signal?.aborted) throw error;
    const warning = `Cancelled halfway: the page in ${targetLabel(target)} is incomplete. Publish again to complete it.`;
    return { ...page, warning };
  }
}

export const basicAuth = (user: string, password: string) =>
  `Basic ${Buffer.from(`${user.trim()}:${password}`).toString('base64')}`;

/** The only JSON that these targets are sent is a page. */
export function jsonRequest(authorization: string, method: string, body?: object) {
  const headers = { authorization, accept: 'application/json', 'content-type': 'application/json' };
  return { method, headers, body: body && JSON.stringify(body), commits: body !== undefined };
}
