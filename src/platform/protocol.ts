import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { extname } from 'node:path';
import { Readable } from 'node:stream';
import type { PrivilegedScheme, Protocol } from './types';

type Handler = Parameters<Protocol['handle']>[1];

const schemes: PrivilegedScheme[] = [];
const handlers = new Map<string, Handler>();

const mediaTypes: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.mjs': 'text/javascript; charset=utf-8',
  '.mp4': 'video/mp4',
  '.pdf': 'application/pdf',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
  '.wav': 'audio/wav',
  '.webm': 'video/webm',
  '.webp': 'image/webp',
};

export const mediaTypeOf = (path: string) =>
  mediaTypes[extname(path).toLowerCase()] ?? 'application/octet-stream';

export const protocol: Protocol = {
  registerSchemesAsPrivileged: (added) => void schemes.push(...added),
  handle: (scheme, handler) => void handlers.set(scheme, handler),

  async fetchFile(path, request) {
    const info = await stat(path);
    if (!info.isFile()) throw new Error(`Not a file: ${path}`);
    const { size } = info;
    const headers = {
      'Content-Type': mediaTypeOf(path),
      'Accept-Ranges': 'bytes',
    };
    const asked = request?.headers.get('Range');
    const range = asked ? parseRange(asked, size) : { start: 0, end: size - 1 };
    if (!range)
      return new Response(null, { status: 416, headers: { ...headers, 'Content-Range': `bytes */${size}` } });
    const { start, end } = range;
    const body =
      size === 0 || request?.method === 'HEAD'
        ? null
        : (Readable.toWeb(createReadStream(path, { start, end })) as ReadableStream);
    return new Response(body, {
      status: asked ? 206 : 200,
      headers: {
        ...headers,
        'Content-Length': String(end - start + 1),
        ...(asked && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
      },
    });
  },
};

export const schemeNames = () => schemes.map(({ scheme }) => scheme);
export const handlerOf = (scheme: string) => handlers.get(scheme);

/** One range in bytes, or null when the file has no such part. */
function parseRange(header: string, size: number): { start: number; end: number } | null {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header.trim()) ?? [];
  if (!from && !to) return null;
  const start = from ? Number(from) : Math.max(0, size - Number(to));
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1;
  return start <= end ? { start, end } : null;
}
