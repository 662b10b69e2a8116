import { createReadStream, createWriteStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import type { Readable } from 'node:stream';
import { finished, pipeline } from 'node:stream/promises';
import { objectOrNull, textOr } from '@shared/json';
import type { HttpRequest } from '../net/request';
import { CloudError, unreachable } from './cloudError';
import { reach, TIMEOUT_MS } from './service';

/** Transfers through the one-time storage links that the service hands out. Links come unchecked from its answers. */

const HOUR = 3_600_000;
/** Everything else waits behind a transfer that has stalled. */
const SILENCE_MS = 3 * TIMEOUT_MS;
const TRIES = 3;
const PIECE = 1024 * 1024;

/** How many pictures or website files travel at once. */
export const PARALLEL = 4;

/** Waits between the tries of an upload. */
export type Pause = (ms: number) => Promise<unknown>;

/** Plain HTTP only reaches a storage service on this computer. */
export function safeUploadUrl(url: unknown): url is string {
  if (typeof url !== 'string' || !URL.canParse(url)) return false;
  const { protocol, hostname } = new URL(url);
  const local = hostname === 'localhost' || hostname.endsWith('.localhost') || hostname === '127.0.0.1';
  return protocol === 'https:' || (protocol === 'http:' && local);
}

interface Upload {
  /** Made anew for each try. */
  body: () => HttpRequest['body'];
  size: number;
  timeoutMs: number;
  firstWaitMs: number;
  /** The subject of the sentence for a refusal. */
  what: string;
  interrupted: string;
  signal?: AbortSignal;
}

async function put(link: unknown, upload: Upload, pause: Pause): Promise<void> {
  const { url, method, headers } = objectOrNull(link) ?? {};
  if (!safeUploadUrl(url)) throw new CloudError('Dovra Cloud sent an upload address Dovra won’t use.');
  for (let tried = 1; ; tried += 1) {
    const answer = await reach(url, {
      method: textOr(method, 'PUT'),
      headers: { ...objectOrNull(headers), 'content-length': String(upload.size) },
      body: upload.body(),
      timeoutMs: upload.timeoutMs,
      silenceMs: SILENCE_MS,
      signal: upload.signal,
    });
    answer?.discard();
    if (answer?.ok) return;
    if (answer && (answer.status < 500 || tried === TRIES))
      throw new CloudError(
        `${upload.what} couldn’t be uploaded (${answer.status}). Try again.`,
        answer.status,
      );
    if (tried === TRIES) throw new CloudError(upload.interrupted);
    await pause(upload.firstWaitMs * tried);
  }
}

export function putFile(link: unknown, bytes: Uint8Array, pause: Pause, signal: AbortSignal): Promise<void> {
  const upload: Upload = {
    body: () => bytes,
    size: bytes.length,
    timeoutMs: 5 * TIMEOUT_MS,
    firstWaitMs: 500,
    what: 'A file',
    interrupted:
      'The upload was interrupted. Check your connection and publish again; files already sent are not sent twice.',
    signal,
  };
  return put(link, upload, pause);
}

export function putStream(link: unknown, file: string, size: number, pause: Pause): Promise<void> {
  const upload: Upload = {
    body: () => createReadStream(file, { highWaterMark: PIECE }),
    size,
    timeoutMs: HOUR,
    firstWaitMs: 1000,
    what: 'The backup',
    interrupted: 'The upload was interrupted. Check your connection and try again.',
  };
  return put(link, upload, pause);
}

async function* exactly(size: number, body: Readable): AsyncIterable<Buffer> {
  let count = 0;
  try {
    for await (const piece of body) {
      count += piece.length;
      if (count > size) break;
      yield piece;
    }
  } catch {
    throw new CloudError('The download was interrupted. Check your connection and try again.');
  }
  if (count > size) throw new CloudError('The downloaded backup exceeds its expected size. Try again.');
  if (count < size) throw new CloudError('The downloaded backup is incomplete. Try again.');
}

/** Saves exactly `size` bytes, or leaves no file. */
export async function getFile(url: unknown, dest: string, size: unknown): Promise<void> {
  if (!safeUploadUrl(url)) throw new CloudError('Dovra Cloud sent a download address Dovra won’t use.');
  if (typeof size !== 'number' || !Number.isSafeInteger(size) || size < 0)
    throw new CloudError('Dovra Cloud sent an invalid download size.');
  const answer = await reach(url, { timeoutMs: HOUR, silenceMs: SILENCE_MS });
  if (!answer) throw unreachable();
  const { ok, status } = answer;
  if (!ok || status === 204 || status === 205) {
    answer.discard();
    throw new CloudError(`The backup couldn’t be downloaded (${status}). Try again.`, status);
  }
  const file = createWriteStream(dest, { highWaterMark: 4 * PIECE });
  try {
    await pipeline(exactly(size, answer.body), file);
  } catch (error) {
    answer.discard();
    // The file may still be opening, and would then appear after its removal.
    await finished(file).catch(() => {});
    await rm(dest, { force: true });
    throw error;
  }
}
