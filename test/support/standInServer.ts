import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';

export interface SeenRequest {
  method: string;
  path: string;
  /** Method and path, such as `GET /api/items`. */
  line: string;
  query: URLSearchParams;
  headers: IncomingHttpHeaders;
  /** Empty on a streamed route. */
  body: Buffer;
  /** The parsed body of a JSON request. */
  // biome-ignore lint/suspicious/noExplicitAny: tests pick at whatever was sent
  json: any;
  /** The body of a multipart or URL-encoded request. */
  form(): Promise<FormData>;
}

export interface RouteRequest extends SeenRequest {
  /** The path's `:name` parts, decoded. */
  params: Record<string, string>;
  /** The unread body on a streamed route. */
  stream: Readable;
}

/** An answer other than status 200 with JSON. A handler may return it or throw it. */
export class Reply {
  constructor(
    readonly status: number,
    /** Text, bytes and streams go as they are, anything else as JSON. */
    readonly body?: unknown,
    readonly headers: Record<string, string> = {},
  ) {}
}

/** Returns a `Reply`, or a value to send as JSON with status 200. */
export type Handler = (request: RouteRequest) => unknown;

/**
 * - a `Reply`: sent instead of the route's answer
 * - `drop`: the connection is cut before the route runs; `drop-answer`: after it ran
 * - `cut`: the answer breaks off in its middle; `hang`: no answer ever comes
 * - a function: awaited before the route runs, to hold a request or act while it is under way
 */
export type Fault = Reply | 'drop' | 'drop-answer' | 'cut' | 'hang' | ((request: SeenRequest) => unknown);

/** A text such as `POST /items/:id` matches the whole request line; `*` stands for anything. */
type Pattern = string | RegExp;

function toRegExp(pattern: Pattern): RegExp {
  if (typeof pattern !== 'string') return pattern;
  const source = pattern
    .replace(/[.+?^${}()|[\]\\]/g, '\\$&')
    .replaceAll('*', '.*')
    .replace(/:(\w+)/g, '(?<$1>[^/]+)');
  return new RegExp(`^${source}$`);
}

function seen(message: IncomingMessage, url: URL, body: Buffer): SeenRequest {
  const { method = 'GET', headers } = message;
  const type = headers['content-type'] ?? '';
  return {
    method,
    path: url.pathname,
    line: `${method} ${url.pathname}`,
    query: url.searchParams,
    headers,
    body,
    json: type.includes('json') && body.length ? JSON.parse(body.toString()) : undefined,
    form: () => new Response(new Uint8Array(body), { headers: { 'content-type': type } }).formData(),
  };
}

async function send(response: ServerResponse, { status, body = '', headers }: Reply, cut: boolean) {
  if (body instanceof Readable && !cut) return pipeline(body, response.writeHead(status, headers));
  const whole = body instanceof Readable ? await buffer(body) : body;
  const raw = typeof whole === 'string' || whole instanceof Uint8Array;
  const bytes = Buffer.from(raw ? whole : JSON.stringify(whole));
  const type = raw ? {} : { 'content-type': 'application/json' };
  response.writeHead(status, { ...type, 'content-length': bytes.length, ...headers });
  if (cut) response.write(bytes.subarray(0, bytes.length >> 1), () => response.destroy());
  else response.end(bytes);
}

/** The base of every stand-in for a peer: real HTTP on loopback, a request log, and faults on demand. */
export class StandInServer {
  /** Such as `http://127.0.0.1:40123`, once started. */
  origin = '';
  readonly requests: SeenRequest[] = [];
  #routes: { pattern: RegExp; handler: Handler; streamed: boolean }[] = [];
  #faults: { pattern: RegExp; fault: Fault; times: number }[] = [];
  #server = createServer({ requestTimeout: 0 }, (message, response) => {
    this.#serve(message, response).catch(() => response.destroy());
  });

  async start(): Promise<this> {
    await new Promise<void>((resolve) => this.#server.listen(0, '127.0.0.1', resolve));
    this.origin = `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}`;
    return this;
  }

  close(): Promise<void> {
    return new Promise((resolve) => this.#server.close(() => resolve()).closeAllConnections());
  }

  /** A later route wins over an earlier one. Requests without a route get 404. */
  route(pattern: Pattern, handler: Handler, { streamed = false } = {}): this {
    this.#routes.unshift({ pattern: toRegExp(pattern), handler, streamed });
    return this;
  }

  /** Applies to the next `times` matching requests. Faults are used up in the order they were set. */
  fault(pattern: Pattern, fault: Fault, times = 1): this {
    this.#faults.push({ pattern: toRegExp(pattern), fault, times });
    return this;
  }

  clearFaults(): void {
    this.#faults = [];
  }

  /** The logged requests that match. */
  received(pattern: Pattern): SeenRequest[] {
    return this.requests.filter(({ line }) => toRegExp(pattern).test(line));
  }

  #takeFault(line: string): Fault | undefined {
    const entry = this.#faults.find(({ pattern, times }) => times > 0 && pattern.test(line));
    if (entry) entry.times -= 1;
    return entry?.fault;
  }

  async #serve(message: IncomingMessage, response: ServerResponse) {
    const url = new URL(this.origin + message.url);
    const line = `${message.method} ${url.pathname}`;
    const route = this.#routes.find(({ pattern }) => pattern.test(line));
    const request = seen(message, url, route?.streamed ? Buffer.alloc(0) : await buffer(message));
    this.requests.push(request);

    const fault = this.#takeFault(line);
    if (fault === 'hang') return;
    if (fault === 'drop') return void response.destroy();
    if (fault instanceof Reply) return send(response, fault, false);
    if (typeof fault === 'function') await fault(request);
    if (!route) return send(response, new Reply(404, { message: `No route for ${line}` }), false);

    const parts = Object.entries(route.pattern.exec(line)?.groups ?? {});
    const params = Object.fromEntries(parts.map(([name, value]) => [name, decodeURIComponent(value)]));
    let result: unknown;
    try {
      result = await route.handler({ ...request, params, stream: message });
    } catch (thrown) {
      result = thrown instanceof Reply ? thrown : new Reply(500, { message: `Stand-in failed: ${thrown}` });
    }
    if (fault === 'drop-answer') return void response.destroy();
    await send(response, result instanceof Reply ? result : new Reply(200, result ?? {}), fault === 'cut');
  }
}
