import type { PublishTarget } from '@shared/publish';
import { expect, test } from 'vitest';
import { Reply, StandInServer } from '../../../test/support/standInServer';
import { started, testPublishing } from './testPublishing';

async function connected() {
  const site = await started(new StandInServer());
  site.route('POST *', () => ({ id: 5, link: `${site.origin}/setup` })).route('GET *', () => []);
  const core = testPublishing('wordpress');
  core.settings.update({ publish: { wordpress: { site: site.origin, user: 'ann' } } });
  core.api.setSecret('wordpress', 'abcd efgh');
  return { site, ...core, guide: () => core.guides.require(core.guideId) };
}

test('a target is ready with its credential and complete settings', async () => {
  const { api } = await connected();
  api.setSecret('notion', 'secret');
  expect(api.status()).toEqual({
    secrets: { ninjaone: false, notion: true, confluence: false, wordpress: true },
    ready: { ninjaone: false, notion: false, confluence: false, wordpress: true },
  });
  api.setSecret('wordpress', ' ');
  expect(() => api.test('wordpress')).toThrow('Add your application password in Settings');
  expect(() => api.setSecret('cloud' as PublishTarget, 'token')).toThrow();
});

test('a publication is recorded beside the others and is no change of the guide', async () => {
  const { publish, guide, guides, guideId } = await connected();
  const notion = { id: 'n', url: '', at: '', title: 'Setup' };
  const { updatedAt } = guides.update(guideId, { settings: { published: { notion } } });
  const { url, connection } = await publish();
  const { published } = guide().settings;
  const wordpress = { id: '5', url, title: 'Setup', at: expect.any(String), connection };
  expect(published).toEqual({ notion, wordpress });
  expect(guide().updatedAt).toBe(updatedAt);
  expect(published.wordpress!.at > updatedAt).toBe(true);
});

test.each(['while the pictures were drawn', 'during the upload'])(
  'an edit made %s stays unpublished',
  async (when) => {
    const { site, publish, guide, guides, guideId } = await connected();
    const guideUpdatedAt = guide().updatedAt;
    const edit = () => guides.update(guideId, { settings: { focusedView: true } });
    if (when === 'during the upload') site.fault('POST */media', edit);
    else edit();
    await publish({ guideUpdatedAt });
    const { settings, updatedAt } = guide();
    expect(settings.focusedView).toBe(true);
    expect(updatedAt > settings.published.wordpress!.at).toBe(true);
  },
);

test.each([
  ['none', null, 'hasn’t been published there yet'],
  ['of another site', 'https://old.example/setup', 'a different WordPress site (old.example/setup)'],
])('an update with a record %s sends nothing', async (_, url, sentence) => {
  const { site, publish, guides, guideId } = await connected();
  if (url)
    guides.update(guideId, { settings: { published: { wordpress: { id: '5', url, at: '', title: '' } } } });
  await expect(publish({ mode: 'update' })).rejects.toThrow(sentence);
  expect(site.requests).toEqual([]);
});

test('a site that links its pages under another host is still updated', async () => {
  const { site, publish } = await connected();
  site.route('POST *', () => ({ id: 5, link: 'https://front.example/setup' }));
  await publish();
  expect(await publish()).toMatchObject({ id: '5', updated: true });
});

test.each([
  [301, 'media'],
  [301, 'pages/5'],
  [302, 'pages/5'],
  [303, 'pages/5'],
])('a %i that turns the POST of %s into a GET is no update', async (status, path) => {
  const { site, publish, guide } = await connected();
  await publish();
  const { published } = guide().settings;
  site.route('GET /moved', () => ({ id: 5, status: 'publish', link: `${site.origin}/setup` }));
  site.fault(`POST */${path}`, new Reply(status, '', { location: '/moved' }));
  await expect(publish({ title: 'Renamed' })).rejects.toThrow('redirected an upload');
  expect(guide().settings.published).toEqual(published);
});

test('the try after a cancelled one, whose page is still being made, updates that page', async () => {
  const { site, publish } = await connected();
  const tries = [publish({ mode: 'new' }), publish({ mode: 'new' })];
  expect(await Promise.all(tries)).toMatchObject([{ updated: false }, { updated: true }]);
  expect(site.requests.filter(({ path }) => path.endsWith('/pages'))).toHaveLength(1);
});

test('a page that was recorded while the next publication was prepared is updated', async () => {
  const { publish } = await connected();
  await publish();
  expect(await publish({ mode: 'new', recordedId: '' })).toMatchObject({ updated: true });
  expect(await publish({ mode: 'new', recordedId: '5' })).toMatchObject({ updated: false });
});
