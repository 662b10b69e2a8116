import { createReadStream, statSync } from 'node:fs';
import { Readable } from 'node:stream';
import type { Splice } from './segmentIndex';

/** Answers a player's request for the file or one byte range of it. Throws when the file is gone. */
export function recordingResponse(path: string, request: Request, splice?: Splice | null): Response {
  const fileSize = statSync(path).size;
  const served = splice ?? { at: 0, bytes: Buffer.alloc(0), end: fileSize };
  const size = served.end + served.bytes.length;
  const asked = request.headers.get('Range');
  const range = asked ? parseRange(asked, size) : { start: 0, end: size - 1 };
  if (!range) return new Response(null, { status: 416, headers: { 'Content-Range': `bytes */${size}` } });
  const { start, end } = range;
  const body = () => Readable.toWeb(Readable.from(read(path, served, start, end + 1), { objectMode: false }));
  return new Response(request.method === 'HEAD' ? null : (body() as ReadableStream), {
    status: asked ? 206 : 200,
    headers: {
      'Content-Type': path.endsWith('.mp4') ? 'video/mp4' : 'video/webm',
      'Accept-Ranges': 'bytes',
      'Cache-Control': 'no-store',
      'Content-Length': String(end - start + 1),
      ...(asked && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
    },
  });
}

function parseRange(header: string, size: number): { start: number; end: number } | null {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header) ?? [];
  if ((!from && !to) || ![from, to].every((digits) => Number.isSafeInteger(Number(digits)))) return null;
  const start = from ? Number(from) : Math.max(0, size - Number(to));
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1;
  return start <= end ? { start, end } : null;
}

/** The bytes of the spliced file from `from` up to, but without, `to`. */
async function* read(path: string, { at, bytes }: Splice, from: number, to: number): AsyncGenerator<Buffer> {
  const part = (start: number, end: number) =>
    start < end ? createReadStream(path, { start, end: end - 1 }) : [];
  yield* part(from, Math.min(to, at));
  const inserted = bytes.subarray(Math.max(0, from - at), Math.max(0, to - at));
  if (inserted.length > 0) yield inserted;
  yield* part(Math.max(at, from - bytes.length), to - bytes.length);
}
