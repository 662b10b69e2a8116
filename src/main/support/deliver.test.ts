import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { unzipSync } from 'fflate';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { deliverErrorReport, submitErrorReport } from './deliver';
import { jpeg, sampleReport } from './testReport';

const ID = '0f8fad5b-d9cb-469f-a165-70867728950e';
const TOKEN = 'ab'.repeat(32);

interface Seen {
  line: string;
  type?: string;
  authorization?: string;
  body: Buffer;
}

/** A reporting server. */
let server: Server;
let origin: string;
let seen: Seen[];
/** Its answer to the first request, and the status it gives a request by number. */
let answer: object;
let statuses: number[];

beforeEach(async () => {
  seen = [];
  statuses = [];
  server = createServer(async (request, response) => {
    const chunks: Buffer[] = [];
    for await (const chunk of request) chunks.push(chunk);
    const { 'content-type': type, authorization } = request.headers;
    seen.push({ line: `${request.method} ${request.url}`, type, authorization, body: Buffer.concat(chunks) });
    response.writeHead(statuses[seen.length - 1] ?? 200, { location: '/elsewhere' });
    response.end(JSON.stringify(answer));
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  answer = { id: ID, token: TOKEN, upload: { method: 'PUT', url: `${origin}/store/1` } };
});
afterEach(() => server.close());

const deliver = () => deliverErrorReport(sampleReport(), [jpeg()], fetch, `${origin}/reports/`);

it('starts, uploads and confirms a report', async () => {
  answer = {
    ...answer,
    upload: { method: 'PUT', url: `${origin}/store/1`, headers: { Authorization: 'Upload 1' } },
  };
  expect(await deliver()).toEqual({ id: ID });
  const [start, upload, finish] = seen;
  const started = JSON.parse(start!.body.toString());
  expect([start!.line, started.report.title]).toEqual(['POST /reports/', 'Export stops']);
  expect(upload).toMatchObject({ line: 'PUT /store/1', type: 'application/zip', authorization: 'Upload 1' });
  expect(upload!.body.length).toBe(started.size);
  expect(Object.keys(unzipSync(upload!.body))).toContain('images/screenshot-1.jpg');
  expect(finish).toMatchObject({ line: `POST /reports/${ID}/finish`, authorization: `Bearer ${TOKEN}` });
});

it.each([
  [[500], 'The report could not be started (HTTP 500). Your draft is still available.'],
  [[200, 403], 'The report upload failed (HTTP 403). Your draft is still available.'],
  [
    [200, 200, 404],
    'The report upload was not confirmed (HTTP 404). Keep the saved ZIP before trying again.',
  ],
])('tells where a delivery with the statuses %j stopped', async (given, message) => {
  statuses = given;
  await expect(deliver()).rejects.toThrow(message);
  expect(seen).toHaveLength(given.length);
});

it('follows no redirect', async () => {
  statuses = [302];
  await expect(deliver()).rejects.toThrow();
  expect(seen).toHaveLength(1);
});

it.each<[message: string, change: object]>([
  ['The reporting server returned an invalid upload response', { id: ID.toUpperCase() }],
  ['The reporting server returned an invalid upload response', { token: TOKEN.slice(1) }],
  [
    'The reporting server returned an invalid upload response',
    { upload: { method: 'POST', url: 'https://a.test' } },
  ],
  [
    'The report upload destination is not trusted',
    { upload: { method: 'PUT', url: 'https://elsewhere.test/1' } },
  ],
  [
    'The report upload destination is not trusted',
    { upload: { method: 'PUT', url: 'http://localhost:1/1' } },
  ],
  [
    'The report upload destination is not trusted',
    { upload: { method: 'PUT', url: 'https://joe@x.storage.dovra.example/1' } },
  ],
  [
    'Unexpected report upload headers',
    { upload: { method: 'PUT', url: 'https://x.storage.dovra.example/1', headers: { authorization: 'x' } } },
  ],
])('sends no archive after “%s”', async (message, change) => {
  answer = { ...answer, ...change };
  await expect(deliver()).rejects.toThrow(message);
  expect(seen).toHaveLength(1);
});

it('offers to save the report while no server is set up', async () => {
  await expect(submitErrorReport(sampleReport(), [])).rejects.toThrow(
    'Online error reporting is not configured yet. Save the report ZIP instead.',
  );
});
