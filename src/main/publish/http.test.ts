import { beforeEach, expect, test } from 'vitest';
import { Reply, StandInServer } from '../../../test/support/standInServer';
import { friendlyMessage } from '../errors';
import { network } from '.';
import { call, httpMessage, multipart } from './http';
import { started } from './testPublishing';

let server: StandInServer;
let waits: number[];
beforeEach(async () => {
  server = (await started(new StandInServer())).route('*', ({ line }) => ({ line }));
  waits = [];
});

const post = (body: string | FormData = 'text') =>
  call({ ...network, wait: async (ms) => void waits.push(ms) }, 'wordpress', `${server.origin}/a`, {
    method: 'POST',
    body,
  });
const redirect = (status: number, location: string) => new Reply(status, '', { location });

test('a 301 makes a GET of a POST, which is no success, and a 307 repeats the upload', async () => {
  server.fault('POST /a', redirect(301, '/b')).fault('POST /a', redirect(307, '/c'));
  await expect(post()).rejects.toThrow('redirected an upload');
  expect(server.requests.at(-1)!.line).toBe('GET /b');
  expect(await post(multipart({ name: 'kept' }))).toEqual({ line: 'POST /c' });
  expect((await server.requests.at(-1)!.form()).get('name')).toBe('kept');
});

test('a redirect to another host names both, and that host gets nothing', async () => {
  const other = await started(new StandInServer());
  server.fault('*', redirect(301, other.origin));
  await expect(post()).rejects.toThrow(
    `${new URL(server.origin).host} sent Dovra to ${new URL(other.origin).host}.`,
  );
  expect(other.requests).toEqual([]);
});

test('five redirects are followed and a sixth is not', async () => {
  server.fault('*', redirect(307, '/a'), 5);
  await post();
  server.fault('*', redirect(307, '/a'), 6);
  await expect(post()).rejects.toThrow('kept redirecting');
});

test('four answers of 429 give three waits and then the error', async () => {
  for (const after of ['120', 'Wed, 21 Oct 2026', '2', '2'])
    server.fault('*', new Reply(429, '', { 'retry-after': after }));
  await expect(post()).rejects.toMatchObject({ message: 'WordPress returned an error (429)', status: 429 });
  expect(waits).toEqual([10_000, 1000, 2000]);
});

test.each([
  [new Reply(200, '<html>Sign in'), 'sent an answer Dovra couldn’t read'],
  [new Reply(400, { message: 'malformed <b>title</b>' }), 'returned an error (400): malformed title'],
  ['drop', 'Couldn’t reach 127.0.0.1'],
  ['cut', 'Couldn’t reach 127.0.0.1'],
] as const)('the failure %j is a sentence that the bridge leaves alone', async (fault, sentence) => {
  server.fault('*', fault);
  const error = await post().catch((thrown) => thrown);
  expect(error).toHaveProperty('message', expect.stringContaining(sentence));
  expect(friendlyMessage(error)).toBeNull();
});

test.each([
  [
    'notion',
    403,
    '{"error":{"message":"No"}}',
    'Notion refused access (share the page with your integration): No',
  ],
  ['wordpress', 500, 'Out of\n memory', 'WordPress returned an error (500)'],
  ['ninjaone', 500, 'Out of\n memory', 'NinjaOne returned an error (500): Out of memory'],
  [
    'ninjaone',
    403,
    '{"resultCode":"USER_CONTEXT_REQUIRED"}',
    expect.stringContaining('only allows this for a signed-in user'),
  ],
] as const)('words the answer of %s with %i', (target, status, body, sentence) => {
  expect(httpMessage(target, status, body)).toEqual(sentence);
});
