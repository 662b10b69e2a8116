import type { Protocol } from '../types';

type Handler = Parameters<Protocol['handle']>[1];

/** Media ask for all that is left of a file; they get it piece by piece, and ask again for the next. */
const LONGEST_RANGE = 4 << 20;

export interface Answer {
  status: number;
  headers?: Iterable<[string, string]>;
  body?: Uint8Array;
}

/** Lets the handler of a private scheme answer what the engine was asked. */
export async function answerPrivate(
  handler: Handler,
  url: URL,
  { method, headers }: { method: string; headers: Record<string, string> },
): Promise<Answer> {
  const response = await handler(new Request(url, { method, headers }));
  const [, start, end, size] =
    /^bytes (\d+)-(\d+)\/(\d+|\*)$/.exec(response.headers.get('Content-Range') ?? '') ?? [];
  if (response.status !== 206 || Number(end) - Number(start) < LONGEST_RANGE)
    return {
      status: response.status,
      headers: response.headers,
      body: new Uint8Array(await response.arrayBuffer()),
    };
  const body = await readStart(response.body!, LONGEST_RANGE);
  const shortened = new Headers(response.headers);
  shortened.set('Content-Range', `bytes ${start}-${Number(start) + body.length - 1}/${size}`);
  shortened.set('Content-Length', String(body.length));
  return { status: 206, headers: shortened, body };
}

/** Leaves the rest of the stream unread, and closes it. */
async function readStart(stream: ReadableStream<Uint8Array>, length: number): Promise<Uint8Array> {
  const start = new Uint8Array(length);
  let filled = 0;
  for await (const piece of stream as unknown as AsyncIterable<Uint8Array>) {
    start.set(piece.subarray(0, length - filled), filled);
    filled = Math.min(length, filled + piece.length);
    if (filled === length) break;
  }
  return start.subarray(0, filled);
}
