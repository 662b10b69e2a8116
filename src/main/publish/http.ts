import { once } from 'node:events';
import { Readable } from 'node:stream';
import { cutText, objectOrNull, parseJson } from '@shared/json';
import { type PublishTarget, targetLabel } from '@shared/publish';
import { PlainError } from '../errors';
import type { HttpAnswer, HttpRequest } from '../net/request';

export class PublishError extends PlainError {
  override name = 'PublishError';
  constructor(
    message: string,
    /** Of the HTTP answer that caused it. */
    readonly status?: number,
  ) {
    super(message);
  }
}

export const hasStatus = (error: unknown, ...statuses: number[]): error is PublishError =>
  error instanceof PublishError && statuses.includes(error.status ?? 0);

/** Answers null in place of a 404. */
export const unlessGone = <T>(request: Promise<T>): Promise<T | null> =>
  request.catch((error) => (hasStatus(error, 404) ? null : Promise.reject(error)));

export interface Transport {
  /** Follows no redirect. */
  fetch(url: URL, request: HttpRequest): Promise<HttpAnswer>;
  wait(ms: number, signal?: AbortSignal): Promise<void>;
  /** Cancels a publication: from then on nothing is sent. */
  signal?: AbortSignal;
}

/** Ends the wait when the signal fires; the work itself goes on. */
export async function unlessAborted<T>(work: Promise<T>, signal?: AbortSignal): Promise<T> {
  if (!signal) return work;
  signal.throwIfAborted();
  const done = new AbortController();
  const aborted = once(signal, 'abort', { signal: done.signal }).then(() => Promise.reject(signal.reason));
  return Promise.race([work, aborted]).finally(() => done.abort());
}

const MAX_REDIRECTS = 5;
const MAX_WAITS = 3;
const CHECK_SITE = 'Check the site address in Settings.';

export const unreadableAnswer = (target: PublishTarget) =>
  new PublishError(`${targetLabel(target)} sent an answer Dovra couldn’t read. Check the site address.`, 200);

export const notFound = (target: PublishTarget) => new PublishError(httpMessage(target, 404, ''), 404);

function detailOf(target: PublishTarget, body: string): string {
  const json = objectOrNull(parseJson(body));
  const said = [
    json?.message,
    json?.error,
    objectOrNull(json?.error)?.message,
    objectOrNull(json?.data)?.message,
  ];
  const detail = said.find((text): text is string => typeof text === 'string' && text !== '');
  if (detail || target !== 'ninjaone' || /<html/i.test(body)) return detail ?? '';
  return cutText(body.replace(/\s+/g, ' ').trim(), 300);
}

export function httpMessage(target: PublishTarget, status: number, body: string): string {
  const label = targetLabel(target);
  const detail = detailOf(target, body);
  const tail = detail && `: ${cutText(detail.replace(/<[^>]*>/g, ''), 240)}`;
  if (target === 'ninjaone' && status === 401)
    return `NinjaOne didn’t accept the connection. Reconnect in Settings → Integrations${tail}`;
  if (target === 'ninjaone' && status === 403)
    return /user_context_required/i.test(body)
      ? 'NinjaOne only allows this for a signed-in user. In Settings → Integrations → NinjaOne, change the connection to “Sign in with NinjaOne”.'
      : `NinjaOne refused access. Check that the client app has the Monitoring and Management scopes${tail}`;
  switch (status) {
    case 401:
      return `${label} didn’t accept the credentials${tail}`;
    case 403:
      return `${label} refused access${target === 'notion' ? ' (share the page with your integration)' : ''}${tail}`;
    case 404:
      return `${label} couldn’t find that page or address${tail}`;
    case 413:
      return `A screenshot was too large for ${label}${tail}`;
    default:
      return `${label} returned an error (${status})${tail}`;
  }
}

/** Every request carries a credential, so a redirect may not leave the origin. */
function redirectTarget(target: PublishTarget, from: URL, location: string): URL {
  if (!URL.canParse(location, from.href))
    throw new PublishError(`${targetLabel(target)} sent Dovra to an address it couldn’t read. ${CHECK_SITE}`);
  const next = new URL(location, from);
  if (next.origin === from.origin) return next;
  throw new PublishError(
    `${from.host} sent Dovra to ${next.host}. Dovra stays on the address you entered: enter ${next.host} in Settings → Integrations if that is the right one.`,
  );
}

const notRepeated = (host: string) =>
  new PublishError(`${host} redirected an upload, which Dovra can’t repeat. ${CHECK_SITE}`);

function redirectedRequest(request: HttpRequest, status: number, host: string): HttpRequest {
  const posted = request.method?.toUpperCase() === 'POST';
  if (status === 303 || (posted && (status === 301 || status === 302))) return { headers: request.headers };
  if (request.body instanceof Readable) throw notRepeated(host);
  return request;
}

function retryDelay(header = ''): number {
  const seconds = /^\d+(?:\.\d+)?$/.test(header) ? Number(header) : 0;
  return Math.min(seconds || 1, 10) * 1000;
}

/**
 * Sends a request to a publishing target and answers its JSON. Every failure is a `PublishError`.
 * `Answer` is what the service documents; nothing checks it here.
 */
export async function call<Answer>(
  ctx: Transport,
  target: PublishTarget,
  address: string,
  init: HttpRequest = {},
): Promise<Answer> {
  let url = new URL(address);
  let request = init;
  let redirects = 0;
  let waits = 0;
  const { signal } = ctx;
  const unreachable = (error: unknown): never => {
    if (signal?.aborted) throw error;
    throw new PublishError(`Couldn’t reach ${url.host}. Check the address and your connection.`);
  };
  for (;;) {
    const answer = await ctx.fetch(url, { ...request, signal }).catch(unreachable);
    const { status, headers } = answer;
    if (status >= 300 && status < 400 && headers.location) {
      answer.discard();
      const next = redirectTarget(target, url, headers.location);
      if (++redirects > MAX_REDIRECTS) throw new PublishError(`${url.host} kept redirecting. ${CHECK_SITE}`);
      request = redirectedRequest(request, status, url.host);
      url = next;
    } else if (status === 429 && waits++ < MAX_WAITS) {
      answer.discard();
      await ctx.wait(retryDelay(headers['retry-after']), signal);
    } else {
      const text = await answer.text().catch((error) => {
        const isCut = answer.ok && signal?.aborted && error !== signal.reason;
        return unreachable(isCut ? unreadableAnswer(target) : error);
      });
      if (!answer.ok) throw new PublishError(httpMessage(target, status, text), status);
      const value = parseJson(text || '{}');
      if (value === null && text.trim() !== 'null') throw unreadableAnswer(target);
      // A redirect made a GET of a write. Its answer can look like the write's, though nothing was saved.
      if (init.body && !request.body) throw notRepeated(url.host);
      return (value ?? {}) as Answer;
    }
  }
}

export interface UploadFile {
  name: string;
  bytes: Uint8Array;
  mime: string;
}

/** A multipart form. Fields without a value are left out; a list gives one part per file. */
export function multipart(fields: Record<string, string | number | UploadFile[] | undefined>): FormData {
  const form = new FormData();
  for (const [field, value] of Object.entries(fields)) {
    if (Array.isArray(value))
      for (const { name, bytes, mime } of value)
        form.append(field, new Blob([bytes as Uint8Array<ArrayBuffer>], { type: mime }), name);
    else if (value !== undefined) form.append(field, String(value));
  }
  return form;
}
