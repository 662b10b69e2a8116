import type {
  DestinationOption,
  PublishedRecord,
  PublishJob,
  PublishResult,
  PublishSettings,
  PublishTarget,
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

export const basicAuth = (user: string, password: string) =>
  `Basic ${Buffer.from(`${user.trim()}:${password}`).toString('base64')}`;

export function jsonRequest(authorization: string, method: string, body?: object) {
  const headers = { authorization, accept: 'application/json', 'content-type': 'application/json' };
  return { method, headers, body: body && JSON.stringify(body) };
}
