import { objectOrNull } from '@shared/json';
import {
  type ProblemReport,
  REPORT_INTAKE,
  type ReportImage,
  type ReportReceipt,
  supportSubmissionEnabled,
} from '@shared/support';
import { PlainError } from '../errors';
import { prepareSupportReport } from './report';

/** Hosts under this name may also receive the archive. */
const STORAGE_HOST = 'storage.dovra.example';
const LOOPBACK = ['localhost', '127.0.0.1'];
const REPORT_ID = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;
const UPLOAD_TOKEN = /^[0-9a-f]{64}$/;

interface Upload {
  id: string;
  token: string;
  url: URL;
  headers: Headers;
}

function request(
  http: typeof fetch,
  url: string | URL,
  seconds: number,
  init: RequestInit,
): Promise<Response> {
  return http(url, {
    ...init,
    credentials: 'omit',
    cache: 'no-store',
    redirect: 'error',
    signal: AbortSignal.timeout(seconds * 1000),
  });
}

function isTrusted(url: URL, intake: URL): boolean {
  const sameOrigin = url.origin === intake.origin;
  const local = sameOrigin && url.protocol === 'http:' && LOOPBACK.includes(url.hostname);
  if (url.protocol !== 'https:' && !local) return false;
  if (url.username || url.password) return false;
  return sameOrigin || url.hostname.endsWith(`.${STORAGE_HOST}`);
}

function uploadHeaders(given: unknown, mayAuthorize: boolean): Headers {
  const headers = new Headers({ 'content-type': 'application/zip' });
  const allowed = mayAuthorize ? ['content-type', 'authorization'] : ['content-type'];
  for (const [name, value] of Object.entries(given ?? {})) {
    if (typeof value !== 'string' || !allowed.includes(name.toLowerCase()))
      throw new PlainError('Unexpected report upload headers');
    headers.set(name, value);
  }
  return headers;
}

/** Where the archive goes, when the intake's answer names a place that may have it. */
function readUpload(answer: unknown, intake: URL): Upload {
  const { id, token, upload } = objectOrNull(answer) ?? {};
  const { method, url, headers } = objectOrNull(upload) ?? {};
  const complete =
    typeof id === 'string' &&
    REPORT_ID.test(id) &&
    typeof token === 'string' &&
    UPLOAD_TOKEN.test(token) &&
    method === 'PUT' &&
    typeof url === 'string' &&
    (headers === undefined || objectOrNull(headers));
  if (!complete) throw new PlainError('The reporting server returned an invalid upload response');
  const target = new URL(url);
  if (!isTrusted(target, intake)) throw new PlainError('The report upload destination is not trusted');
  return { id, token, url: target, headers: uploadHeaders(headers, target.origin === intake.origin) };
}

export async function deliverErrorReport(
  report: ProblemReport,
  images: ReportImage[],
  http: typeof fetch = fetch,
  intake: string = REPORT_INTAKE,
): Promise<ReportReceipt> {
  const { archive, metadata } = prepareSupportReport(report, images);

  const started = await request(http, intake, 30, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ report: metadata, size: archive.length }),
  });
  if (!started.ok)
    throw new PlainError(
      `The report could not be started (HTTP ${started.status}). Your draft is still available.`,
    );
  const { id, token, url, headers } = readUpload(await started.json(), new URL(intake));

  const uploaded = await request(http, url, 120, { method: 'PUT', headers, body: archive });
  if (!uploaded.ok)
    throw new PlainError(
      `The report upload failed (HTTP ${uploaded.status}). Your draft is still available.`,
    );

  const finished = await request(http, `${intake.replace(/\/$/, '')}/${id}/finish`, 30, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}` },
  });
  if (!finished.ok)
    throw new PlainError(
      `The report upload was not confirmed (HTTP ${finished.status}). Keep the saved ZIP before trying again.`,
    );
  return { id };
}

export async function submitErrorReport(
  report: ProblemReport,
  images: ReportImage[],
): Promise<ReportReceipt> {
  if (!supportSubmissionEnabled())
    throw new PlainError('Online error reporting is not configured yet. Save the report ZIP instead.');
  return deliverErrorReport(report, images);
}
