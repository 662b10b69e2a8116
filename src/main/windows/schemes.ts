import { randomUUID } from 'node:crypto';
import { protocol } from '@platform';

const IMAGE_SCHEME = 'vl-img';
export const RECORDING_SCHEME = 'vl-recording';
const PREVIEW_SCHEME = 'vl-preview';

/** Previews may show only what is written into them. */
const PREVIEW_POLICY =
  "default-src 'none'; img-src data: blob:; style-src 'unsafe-inline'; script-src 'unsafe-inline'";
const MOST_PREVIEWS = 4;

const notFound = (headers?: HeadersInit) => new Response('Not found', { status: 404, headers });
const pathOf = (address: string) => new URL(address).pathname.replace(/^\/+/, '');

/** Once, before the platform is ready. */
export function registerImageScheme(): void {
  protocol.registerSchemesAsPrivileged([
    { scheme: IMAGE_SCHEME, supportFetch: true, corsEnabled: true },
    { scheme: RECORDING_SCHEME, stream: true },
    { scheme: PREVIEW_SCHEME },
  ]);
}

/** Finds a guide's picture on disk, or throws when the name leads out of the guide's folder. */
interface PictureFinder {
  pathFor(guideId: string, file: string): string;
}

type FetchFile = typeof protocol.fetchFile;

/** Without it pages could neither draw a picture on a canvas nor see why one is missing. */
const READABLE = { 'Access-Control-Allow-Origin': '*' };

/** Answers "vl-img://<guideId>/<file>"; the query only tells an older picture from a newer one. */
export async function answerImage(
  request: Request,
  files: PictureFinder,
  fetchFile: FetchFile,
): Promise<Response> {
  try {
    const path = files.pathFor(new URL(request.url).host, decodeURIComponent(pathOf(request.url)));
    const file = await fetchFile(path, request);
    const headers = { ...Object.fromEntries(file.headers), ...READABLE };
    return new Response(file.body, { status: file.status, headers });
  } catch {
    return notFound(READABLE);
  }
}

export function handleImageScheme(files: PictureFinder): void {
  protocol.handle(IMAGE_SCHEME, (request) => answerImage(request, files, protocol.fetchFile));
}

const previews = new Map<string, string | Uint8Array>();

/** Keeps a document in memory for an export preview and answers its address. */
export function storePreview(html: string | Uint8Array): string {
  const id = randomUUID();
  previews.set(id, html);
  if (previews.size > MOST_PREVIEWS) {
    const [oldest] = previews.keys();
    previews.delete(oldest as string);
  }
  return `${PREVIEW_SCHEME}://preview/${id}`;
}

export function answerPreview(request: Request): Response {
  const html = previews.get(pathOf(request.url));
  if (html === undefined) return notFound();
  return new Response(html as BodyInit, {
    headers: { 'Content-Type': 'text/html; charset=utf-8', 'Content-Security-Policy': PREVIEW_POLICY },
  });
}

export function handlePreviewScheme(): void {
  protocol.handle(PREVIEW_SCHEME, answerPreview);
}
