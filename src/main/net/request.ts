import { request as httpRequest, type IncomingHttpHeaders, type IncomingMessage } from 'node:http';
import { Readable } from 'node:stream';
import { buffer, text } from 'node:stream/consumers';
import { TooLate } from '../errors';

export interface HttpRequest {
  method?: string;
  headers?: Record<string, string>;
  /** A form sets its own content type. A stream is chunked unless `content-length` is given. */
  body?: string | Uint8Array | FormData | Readable;
  /** For the whole exchange, up to the last byte of the answer. No limit when absent. */
  timeoutMs?: number;
  /** For each pause in which neither side sends anything. */
  silenceMs?: number;
  signal?: AbortSignal;
  /** Changes what others see. Once it is sent, the signal lets it finish. If it fails then, it is as `TooLate`. */
  commits?: boolean;
}

/** Read the body in one of the three ways, or discard it; otherwise the connection stays open. */
export interface HttpAnswer {
  status: number;
  /** The status is 2xx. */
  ok: boolean;
  headers: IncomingHttpHeaders;
  /** Fails when the connection breaks, the time runs out or the signal fires. */
  body: Readable;
  bytes(): Promise<Buffer>;
  text(): Promise<string>;
  discard(): void;
}

async function encodeBody({ body, headers }: HttpRequest) {
  if (!(body instanceof FormData)) return { body, headers };
  const encoded = new Response(body);
  return {
    body: new Uint8Array(await encoded.arrayBuffer()),
    headers: { ...headers, 'content-type': encoded.headers.get('content-type')! },
  };
}

function answerOf(message: IncomingMessage): HttpAnswer {
  const status = message.statusCode ?? 0;
  return {
    status,
    ok: status >= 200 && status < 300,
    headers: message.headers,
    body: message,
    bytes: () => buffer(message),
    text: () => text(message),
    discard: () => void message.destroy(),
  };
}

/**
 * Sends one HTTP(S) request and resolves once the answer's head has come, whatever its status.
 * Unlike `fetch` it has no 300 s limit, follows no redirect, decodes no content coding and adds no
 * header beyond `host`, `connection` and the body's length. Rejects with Node's own errors, which
 * callers word for the person.
 */
export async function sendRequest(address: string | URL, options: HttpRequest = {}): Promise<HttpAnswer> {
  const { method = 'GET', timeoutMs, silenceMs, signal, commits } = options;
  const upload = options.body instanceof Readable ? options.body : null;
  // `errored` is checked below, so a stream that fails before it is piped is no uncaught error.
  upload?.on('error', () => {});
  try {
    const url = new URL(address);
    // TLS loads on first use, not at start-up.
    const request = url.protocol === 'https:' ? (await import('./https')).request : httpRequest;
    const { body, headers } = await encodeBody(options);
    signal?.throwIfAborted();
    if (upload?.errored) throw upload.errored;

    return await new Promise((resolve, reject) => {
      const outgoing = request(url, { method, headers, timeout: silenceMs });
      let incoming: IncomingMessage | undefined;
      const stop = (reason: Error) => (incoming ?? outgoing).destroy(reason);
      const giveUp = () => stop(new Error('The request timed out'));
      const timer = timeoutMs && setTimeout(giveUp, timeoutMs);
      if (silenceMs) outgoing.on('timeout', giveUp);
      let tooLate: TooLate | undefined;
      const abort = () => {
        if (!commits || !outgoing.writableFinished)
          return stop(signal?.reason instanceof Error ? signal.reason : new Error('Aborted'));
        tooLate = new TooLate();
      };
      signal?.addEventListener('abort', abort);

      outgoing.on('error', (error) => reject(tooLate ?? error));
      outgoing.on('close', () => {
        clearTimeout(timer);
        signal?.removeEventListener('abort', abort);
        upload?.destroy();
      });
      outgoing.on('response', (message) => {
        incoming = message;
        // The failure stays on the stream for whoever reads it later.
        message.on('error', () => {});
        // A server may refuse an upload before it has all of it.
        message.on('close', () => outgoing.writableFinished || outgoing.destroy());
        if (!tooLate || message.statusCode! < 500) return resolve(answerOf(message));
        // A server can fail after it has made the change.
        message.destroy();
        reject(tooLate);
      });

      if (body instanceof Readable) body.on('error', stop).pipe(outgoing);
      else {
        if (body !== undefined) outgoing.setHeader('content-length', Buffer.byteLength(body));
        outgoing.end(body);
      }
    });
  } catch (error) {
    upload?.destroy();
    throw error;
  }
}
