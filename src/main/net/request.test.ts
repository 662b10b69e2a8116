import { createReadStream, readFileSync } from 'node:fs';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { PassThrough, Readable } from 'node:stream';
import { gzipSync } from 'node:zlib';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Reply, StandInServer } from '../../../test/support/standInServer';
import { sendRequest } from './request';

let server: StandInServer;
beforeEach(async () => {
  server = await new StandInServer().route('* /echo', ({ body }) => new Reply(200, body)).start();
});
afterEach(() => server.close());

it('sends text, bytes, streams and forms', async () => {
  const echo = `${server.origin}/echo`;
  for (const body of ['é', Buffer.from('é'), Readable.from([Buffer.from('é')])])
    expect(
      await (await sendRequest(echo, { method: 'DELETE', body, headers: { 'content-length': '2' } })).text(),
    ).toBe('é');
  const form = new FormData();
  form.set('file', new Blob(['sound']), 'speech.wav');
  (await sendRequest(echo, { method: 'POST', body: form })).discard();
  expect((await server.requests[3]!.form()).get('file')).toMatchObject({ name: 'speech.wav', size: 5 });
});

it('hands over redirects and content codings untouched', async () => {
  const packed = gzipSync('text');
  server.route('GET /moved', () => new Reply(302, packed, { location: '/echo', 'content-encoding': 'gzip' }));
  const answer = await sendRequest(`${server.origin}/moved`);
  expect([answer.status, answer.ok, await answer.bytes()]).toEqual([302, false, packed]);
  expect(server.requests).toHaveLength(1);
});

it('fails on a time-out, a signal or a broken connection, before or within the answer', async () => {
  server.route('GET /slow', () => {
    const endless = new PassThrough();
    endless.write('a');
    return new Reply(200, endless);
  });
  server.fault('GET /hang', 'hang', 3).fault('POST /echo', 'cut');
  const read = async (path: string, options = {}) =>
    (await sendRequest(server.origin + path, options)).text();
  for (const path of ['/hang', '/slow']) {
    await expect(read(path, { timeoutMs: 100 })).rejects.toThrow('timed out');
    await expect(read(path, { silenceMs: 100 })).rejects.toThrow('timed out');
    await expect(read(path, { signal: AbortSignal.timeout(100) })).rejects.toThrow('aborted');
  }
  await expect(read('/echo', { method: 'POST', body: 'abcd' })).rejects.toThrow();
  await expect(read('/echo', { method: 'PUT', body: createReadStream('/no/file') })).rejects.toThrow(
    'ENOENT',
  );
});

it('trusts an authority that was added to the computer', async () => {
  const authority = 'test/support/ownAuthority.pem';
  const pem = readFileSync(authority);
  const inside = createServer({ key: pem, cert: pem }, (_, response) => response.end('inside')).listen(0);
  vi.stubEnv('SSL_CERT_FILE', authority);
  const address = `https://127.0.0.1:${(inside.address() as AddressInfo).port}`;
  expect(await (await sendRequest(address)).text()).toBe('inside');
  inside.close();
  vi.unstubAllEnvs();
});
