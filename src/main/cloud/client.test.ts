import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, it, vi } from 'vitest';
import type { CloudStandIn } from '../../../test/support/cloudService';
import { visitSignInPage } from '../../../test/support/cloudService/signIn';
import { testCloud, testCloudService } from '../../../test/support/cloudService/testCloud';
import { type Fault, Reply } from '../../../test/support/standInServer';
import { testFolder } from '../db/testLibrary';
import { loadDevice } from './device';

const UNREACHABLE = 'Couldn’t reach Dovra Cloud. Check your connection and try again.';

let service: CloudStandIn;
beforeEach(async () => {
  service = await testCloudService();
});

it('signs in through the browser, and stores nothing when that is cancelled', async () => {
  const open = vi.fn(visitSignInPage);
  const { api } = testCloud(service, { open });
  await api.disconnect();

  open.mockImplementationOnce((address) => visitSignInPage(address, 'Cancel'));
  await expect(api.signIn()).rejects.toThrow('Sign-in was cancelled in the browser.');
  open.mockRejectedValueOnce(new Error('No browser'));
  await expect(api.signIn()).rejects.toThrow('Dovra couldn’t open your browser.');
  service.fault('GET /api/v1/sites', 'drop');
  await expect(api.signIn()).rejects.toThrow(UNREACHABLE);
  expect(await api.status()).toEqual({ connected: false, hint: '' });

  const first = expect(api.signIn()).rejects.toThrow('Sign-in was cancelled.');
  expect(await api.signIn()).toEqual({ sites: [] });
  await first;
  expect(await api.status()).toEqual({ connected: true, hint: `${service.token.slice(0, 10)}…` });
});

it('connects with a pasted token only when the service accepts it', async () => {
  const { api } = testCloud(service);
  await api.disconnect();
  await expect(api.account()).rejects.toThrow('Connect Dovra Cloud in Settings → Integrations first.');
  await expect(api.connect(`dvr_${'a'.repeat(19)}`)).rejects.toThrow('That doesn’t look like');
  expect(service.requests).toEqual([]);
  await expect(api.connect(`dvr_${'a'.repeat(20)}`)).rejects.toThrow('didn’t accept this token');
  expect((await api.status()).connected).toBe(false);

  await api.connect(` ${service.token}\n`);
  expect(await api.createSite(' Help-Desk ')).toMatchObject({ name: 'help-desk', live: false });
  expect(service.requests.at(-1)!.headers['x-dovra-device-name']).toBe('B%C3%BCro%201');
});

it('says so when there is no service', async () => {
  const { api } = testCloud(service, { address: null });
  for (const action of [api.signIn, api.account, () => api.connect(service.token)])
    await expect(action()).rejects.toThrow('Dovra Cloud isn’t available in this version of Dovra.');
});

it.each<[Fault, object]>([
  [new Reply(307, '', { location: '/api/v1/backups' }), { message: UNREACHABLE }],
  ['cut', { message: UNREACHABLE }],
  [
    new Reply(403, { message: 'Malformed plan.', error: 'plan' }),
    { message: 'Malformed plan.', status: 403, code: 'plan' },
  ],
  [new Reply(502, '<html>'), { message: 'Dovra Cloud returned an error (502). Try again in a minute.' }],
  [new Reply(200, '<html>'), { message: expect.stringContaining('couldn’t read') }],
])('words the answer %j', async (fault, failure) => {
  service.fault('*', fault);
  await expect(testCloud(service).api.account()).rejects.toMatchObject(failure);
  expect(service.requests).toHaveLength(1);
});

it.each<[Fault, number, number[], string | null]>([
  [new Reply(503), 2, [1000, 2000], null],
  ['drop', 1, [1000], null],
  [new Reply(503), 3, [1000, 2000], 'The backup couldn’t be uploaded (503). Try again.'],
  [new Reply(403), 1, [], 'The backup couldn’t be uploaded (403). Try again.'],
  ['drop', 3, [1000, 2000], 'The upload was interrupted. Check your connection and try again.'],
])('uploads through %j, %i times', async (fault, times, expectedWaits, failure) => {
  const waits: number[] = [];
  const { transport } = testCloud(service, { pause: async (ms) => waits.push(ms) });
  const bytes = Buffer.alloc(8_000_000, 'abc');
  const file = join(testFolder(), 'file');
  writeFileSync(file, bytes);
  const stored = { size: bytes.length, sealed: false };
  service.fault('PUT *', fault, times);
  const upload = transport.upload(service.storage.uploadLink(stored), file, bytes.length);
  if (failure) await expect(upload).rejects.toThrow(failure);
  else expect(await upload.then(() => service.storage.read(stored).equals(bytes))).toBe(true);
  expect(waits).toEqual(expectedWaits);
});

it('downloads exactly the announced bytes from a safe link, or leaves no file', async () => {
  const { transport } = testCloud(service);
  const dest = join(testFolder(), 'file');
  const url = `${service.origin}/file`;
  service.route('GET /file', () => new Reply(200, 'four')).fault('GET /file', 'cut');
  for (const [link, size, failure] of [
    [url, 4, 'The download was interrupted.'],
    [url, 3, 'exceeds its expected size'],
    [url, 5, 'is incomplete'],
    [url, 1.5, 'invalid download size'],
    [`${url}s`, 4, 'couldn’t be downloaded (404)'],
    ['http://localhost.example.com/file', 4, 'a download address Dovra won’t use'],
  ] as const) {
    await expect(transport.download(link, dest, size)).rejects.toThrow(failure);
    expect(existsSync(dest)).toBe(false);
  }
  await expect(transport.download(url, join(dest, 'no/folder'), 4)).rejects.toMatchObject({ code: 'ENOENT' });
  await expect(transport.upload({ url: 'file:///etc/passwd' }, dest, 4)).rejects.toThrow('won’t use');
});

it('keeps the device id from one start to the next', () => {
  const folder = testFolder();
  const { id } = loadDevice(folder, 'desk');
  expect(loadDevice(folder, ' \n ')).toEqual({ id, name: 'A computer' });
});
