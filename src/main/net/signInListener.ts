import { createHash } from 'node:crypto';
import { createServer, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Turns } from '@shared/turns';

/** The PKCE challenge of a verifier, method S256. */
export const pkceChallenge = (verifier: string) => createHash('sha256').update(verifier).digest('base64url');

/** The sign-in ended without a code. Each service has its own sentences for the reasons. */
export class SignInFailure extends Error {
  override name = 'SignInFailure';
  constructor(
    /** `refused`: the redirect carried an `error`. */
    readonly reason: 'timeout' | 'cancelled' | 'refused' | 'no-code' | 'port-in-use' | 'cannot-listen',
    /** The redirect's query, for `refused`. */
    readonly query = new URLSearchParams(),
  ) {
    super(`Sign-in failed: ${reason}`);
  }
}

export interface SignInWait {
  /** A fixed port is served on ::1 too, since `localhost` may be either. Absent: a free port. */
  port?: number;
  path: string;
  state: string;
  /** The heading of the page that the browser shows on success. */
  successTitle: string;
  timeoutMs: number;
  signal?: AbortSignal;
  /** Opens the browser once the listener is up. Its failure ends the wait and passes unchanged. */
  open: (port: number) => Promise<void>;
}

const AGAIN = 'Start signing in again from Dovra.';

/** Only the application's own texts go into the page, never the query. */
const page = (title: string, text: string) =>
  `<!doctype html><html><head><meta charset="utf-8"><title>${title}</title></head>` +
  `<body style="font:16px 'Segoe UI',sans-serif;color:#1f2937;display:grid;place-items:center;height:90vh">` +
  `<div style="text-align:center"><h1 style="font-size:22px">${title}</h1><p>${text}</p></div></body></html>`;

function readRedirect(query: URLSearchParams, { state, successTitle }: SignInWait) {
  if (query.get('state') !== state) return { html: page('Sign-in didn’t match', AGAIN) };
  if (query.get('error')) {
    const html = page('Sign-in was cancelled', 'You can close this tab and try again in Dovra.');
    return { html, outcome: new SignInFailure('refused', query) };
  }
  const code = query.get('code');
  if (!code) return { html: page('Sign-in didn’t finish', AGAIN), outcome: new SignInFailure('no-code') };
  return { html: page(successTitle, 'You can close this tab and go back to Dovra.'), outcome: code };
}

const listen = (server: Server, port: number, host: string) =>
  new Promise<number | NodeJS.ErrnoException>((resolve) => {
    server.on('error', resolve);
    server.listen(port, host, () => resolve((server.address() as AddressInfo).port));
  });

const turns = new Turns<number>();
/** The latest sign-in at each fixed port. */
const latest = new Map<number, AbortController>();

/**
 * Listens on loopback for the redirect of one browser sign-in and resolves to its code. At a fixed port it ends the
 * sign-in that still waits there: its browser page may be closed long since.
 */
export function waitForCode(wait: SignInWait): Promise<string> {
  const { port, signal } = wait;
  if (!port) return listenForCode(wait);
  latest.get(port)?.abort();
  const replaced = new AbortController();
  latest.set(port, replaced);
  const ends = AbortSignal.any(signal ? [signal, replaced.signal] : [replaced.signal]);
  return turns.run(port, () => listenForCode({ ...wait, signal: ends }));
}

async function listenForCode(wait: SignInWait): Promise<string> {
  let end: (outcome: string | Error) => void = () => {};
  const ended = new Promise<string | Error>((resolve) => {
    end = resolve;
  });

  const serve: RequestListener = (request, response) => {
    const target = request.url ?? '';
    const [path] = target.split('?');
    if (request.method !== 'GET' || path !== wait.path) {
      response.writeHead(404, { connection: 'close' }).end();
      return;
    }
    const { html, outcome } = readRedirect(new URLSearchParams(target.slice(path.length)), wait);
    // The connections are dropped when the wait ends, so the page must be out first.
    if (outcome) response.on('close', () => end(outcome));
    response
      .writeHead(200, {
        'content-type': 'text/html; charset=utf-8',
        connection: 'close',
        'cache-control': 'no-store',
      })
      .end(html);
  };

  const hosts = wait.port ? ['127.0.0.1', '::1'] : ['127.0.0.1'];
  const servers = hosts.map(() => createServer(serve));
  const cancel = () => end(new SignInFailure('cancelled'));
  const timer = setTimeout(() => end(new SignInFailure('timeout')), wait.timeoutMs);
  wait.signal?.addEventListener('abort', cancel);
  try {
    const results = await Promise.all(servers.map((each, at) => listen(each, wait.port ?? 0, hosts[at]!)));
    const [ipv4] = results;
    const port = results.find((result) => typeof result === 'number');
    if (wait.signal?.aborted) throw new SignInFailure('cancelled');
    if (typeof ipv4 === 'object' && ipv4.code === 'EADDRINUSE') throw new SignInFailure('port-in-use');
    if (port === undefined) throw new SignInFailure('cannot-listen');
    wait.open(port).catch(end);
    const outcome = await ended;
    if (typeof outcome !== 'string') throw outcome;
    return outcome;
  } finally {
    clearTimeout(timer);
    wait.signal?.removeEventListener('abort', cancel);
    for (const server of servers) server.close().closeAllConnections();
  }
}
