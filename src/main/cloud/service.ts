import { type JsonObject, objectOrNull, parseJson, textOr } from '@shared/json';
import { type HttpAnswer, type HttpRequest, sendRequest } from '../net/request';
import { CloudError, unreachable, unreadable } from './cloudError';
import type { DeviceIdentity } from './device';

export const TIMEOUT_MS = 60_000;
const REDIRECTS = [301, 302, 303, 307, 308];

export interface ServiceCall extends Pick<HttpRequest, 'method' | 'signal' | 'commits'> {
  /** Sent as JSON. */
  body?: object;
}

/** Null when no answer came. A redirect counts as none: it must not carry a token or a file elsewhere. */
export async function reach(url: string, request: HttpRequest): Promise<HttpAnswer | null> {
  const answer = await sendRequest(url, request).catch((error) => {
    if (request.signal?.aborted) throw error;
    return null;
  });
  if (!answer || !REDIRECTS.includes(answer.status)) return answer;
  answer.discard();
  return null;
}

/** The JSON interface of the online service. */
export class CloudService {
  constructor(
    private readonly address: string | null,
    private readonly device: DeviceIdentity,
  ) {}

  url(path: string): string {
    if (!this.address) throw new CloudError('Dovra Cloud isn’t available in this version of Dovra.');
    return this.address.replace(/\/+$/, '') + path;
  }

  /** A request with only the given headers. An answer that is no JSON object counts as an empty one. */
  async call(path: string, { body, ...request }: ServiceCall, headers: Record<string, string> = {}) {
    const answer = await reach(this.url(path), {
      ...request,
      headers: body ? { ...headers, 'content-type': 'application/json' } : headers,
      body: body && JSON.stringify(body),
      timeoutMs: TIMEOUT_MS,
    });
    if (!answer) throw unreachable();
    const text = await answer.text().catch((error) => {
      const { signal } = request;
      if (!signal?.aborted) throw unreachable();
      throw answer.ok && error !== signal.reason ? unreadable() : error;
    });
    return { ok: answer.ok, status: answer.status, json: objectOrNull(parseJson(text)) ?? {} };
  }

  async send(token: string, path: string, call: ServiceCall = {}): Promise<JsonObject> {
    const { ok, status, json } = await this.call(path, call, {
      authorization: `Bearer ${token}`,
      accept: 'application/json',
      'x-dovra-device': this.device.id,
      'x-dovra-device-name': encodeURIComponent(this.device.name),
    });
    if (ok) return json;
    if (status === 401)
      throw new CloudError(
        'Dovra Cloud didn’t accept this token. Make a new one under Help centers on the website, then connect again.',
        status,
      );
    const message =
      textOr(json.message, '') || `Dovra Cloud returned an error (${status}). Try again in a minute.`;
    throw new CloudError(message, status, textOr(json.error, undefined));
  }
}
