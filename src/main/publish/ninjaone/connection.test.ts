import { expect, test } from 'vitest';
import { NINJA_KEYS, NinjaStandIn } from '../../../../test/support/publishing/ninjaStandIn';
import { Reply } from '../../../../test/support/standInServer';
import { started, testPublishing } from '../testPublishing';

async function prepared() {
  const ninja = await started(new NinjaStandIn());
  const core = testPublishing('ninjaone');
  // The browser: follows the sign-in page's redirect to the listener.
  core.openExternal.mockImplementation(async (address) => void (await fetch(address)));
  const connect = async (auth: 'client' | 'signin' = 'client', host = ninja.origin) =>
    core.ninjaone.connect({ host, auth, ...NINJA_KEYS });
  return { ninja, connect, ...core };
}

test('signing in outlasts a callback with a wrong state, and callers share one rotation', async () => {
  const { ninja, connect, openExternal, api, nextRun } = await prepared();
  openExternal.mockImplementation(async (address) => {
    const forged = await fetch('http://127.0.0.1:47821/ninjaone/callback?code=x&state=wrong');
    expect(await forged.text()).toContain('Sign-in didn’t match');
    await fetch(address);
  });
  expect(await connect('signin')).toBe('127.0.0.1 (signed in)');

  ninja.accessTokens.clear();
  await Promise.all([api.test('ninjaone'), api.test('ninjaone'), api.test('ninjaone')]);
  expect(ninja.accessTokens.size).toBe(1);
  expect(await nextRun().publish.test('ninjaone')).toBe('127.0.0.1 (signed in)');
});

test('a pending connect and a failed one change nothing', async () => {
  const { ninja, connect, api, secrets, settings } = await prepared();
  await connect();
  const stored = () => [secrets.get('publish-ninjaone'), settings.get()];
  const before = stored();
  const other = await started(new NinjaStandIn());
  other.fault('GET /ws/oauth/authorize', () => api.test('ninjaone'));
  other.fault('GET /v2/knowledgebase/*', new Reply(403));

  await expect(connect('signin', other.origin)).rejects.toThrow('NinjaOne refused access');
  expect(ninja.received('GET /v2/organizations')).toHaveLength(2);
  expect(other.received('GET /v2/organizations')).toHaveLength(1);
  expect(stored()).toEqual(before);
});

test('the credential does not follow a changed host setting', async () => {
  const { connect, api, settings } = await prepared();
  await connect();
  settings.update({ publish: { ninjaone: { host: 'http://localhost:1' } } });
  expect(() => api.test('ninjaone')).toThrow('Connect NinjaOne in Settings');
});

test('a token that is rotated after a disconnect is not stored', async () => {
  const { ninja, connect, api, ninjaone } = await prepared();
  await connect('signin');
  ninja.accessTokens.clear();
  ninja.fault('POST /ws/oauth/token', () => ninjaone.disconnect());
  await api.test('ninjaone');
  expect(ninjaone.clientId()).toBe('');
});

test.each([
  [new Reply(400, { error: 'unauthorized_client' }), 'turn on the Client credentials grant type'],
  [new Reply(200, {}), 'NinjaOne sign-in failed (200)'],
  [new Reply(307, '', { location: '/elsewhere' }), 'Check the instance address and your connection.'],
])('words the token answer %j', async (reply, sentence) => {
  const { ninja, connect } = await prepared();
  ninja.fault('POST /ws/oauth/token', reply);
  await expect(connect()).rejects.toThrow(sentence);
});

test('the directory is read in pages, once, and kept for the next run', async () => {
  const { ninja, connect, api, nextRun, ninjaone, ninjaDirectory } = await prepared();
  await connect();
  ninja.organizations = Array.from({ length: 200 }, (_, at) => ({ id: at + 1, name: `Globex ${at + 1}` }));
  const ids = async (query: string, from = api) =>
    (await from.destinations('ninjaone', query)).map(({ id }) => id);
  const [byName, byId, short] = await Promise.all([ids('GLOB'), ids('7'), ids('g')]);
  expect([byName.length, byName[0], byId, short]).toEqual([50, 'global', ['org:7'], []]);
  expect(await ids('x 200', nextRun().publish)).toEqual(['org:200']);
  expect(ninja.received('GET /v2/organizations').map(({ query }) => String(query))).toEqual([
    'pageSize=1',
    'pageSize=200',
    'pageSize=200&after=200',
  ]);
  ninjaone.disconnect();
  expect(ninjaDirectory.has('ninjaone-org-directory')).toBe(false);
});
