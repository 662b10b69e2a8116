import { testDocument } from '@shared/export/testGuide';
import type { PublishJob, PublishTarget } from '@shared/publish';
import { expect, test, vi } from 'vitest';
import { CONFLUENCE_LOGIN, ConfluenceStandIn } from '../../../test/support/publishing/confluenceStandIn';
import { NINJA_KEYS, NinjaStandIn } from '../../../test/support/publishing/ninjaStandIn';
import { NOTION_PARENT, NOTION_SECRET, NotionStandIn } from '../../../test/support/publishing/notionStandIn';
import { Reply, StandInServer } from '../../../test/support/standInServer';
import { jobs } from '../service/cancellableJobs';
import { started, testPublishing } from './testPublishing';

const CONNECT = {
  async wordpress() {
    const site = await started(new StandInServer());
    site.route('POST *', () => ({ id: 5, link: `${site.origin}/setup` }));
    const core = testPublishing('wordpress');
    core.settings.update({ publish: { wordpress: { site: site.origin, user: 'ann' } } });
    core.api.setSecret('wordpress', 'abcd efgh');
    return { site, ...core };
  },
  async confluence() {
    const site = await started(new ConfluenceStandIn(false));
    const core = testPublishing('confluence');
    const { email, token } = CONFLUENCE_LOGIN;
    core.settings.update({ publish: { confluence: { site: site.origin, email, spaceKey: 'OPS' } } });
    core.api.setSecret('confluence', token);
    return { site, ...core };
  },
  async notion() {
    const site = await started(new NotionStandIn());
    const core = testPublishing('notion', `${site.origin}/v1`);
    core.settings.update({ publish: { notion: { parentId: NOTION_PARENT } } });
    core.api.setSecret('notion', NOTION_SECRET);
    return { site, ...core };
  },
  async ninjaone() {
    const site = await started(new NinjaStandIn());
    const core = testPublishing('ninjaone');
    await core.ninjaone.connect({ host: site.origin, auth: 'client', ...NINJA_KEYS });
    core.settings.update({ publish: { ninjaone: { format: 'article', images: 'kept' } } });
    return { site, ...core };
  },
};

async function connected(target: PublishTarget) {
  const core = await CONNECT[target]();
  const publish = (job: Partial<PublishJob> = {}) => core.publish({ id: 'run', ...job });
  return { ...core, publish, record: () => core.guides.require(core.guideId).settings.published[target] };
}

const cancel = () => jobs.cancel('run');
const cancelAndHang = () => {
  cancel();
  return new Promise(() => {});
};
const long = testDocument([{ id: 'a', description: '<p>Line</p>'.repeat(150) }]);

test.each([
  ['wordpress', 'POST */media'],
  ['notion', 'POST */send'],
  ['ninjaone', 'POST */temp/upload'],
] as const)(
  'Cancel ends a %s publication that waits for %s, and frees the guide',
  async (target, request) => {
    const { site, publish, record } = await connected(target);
    site.fault(request, cancelAndHang);
    expect(await publish()).toBeNull();
    expect(site.requests.at(-1)!.line).toMatch(request.replace(/.*\*/, ''));
    expect(record()).toBeUndefined();
    expect(await publish()).toMatchObject({ updated: false });
  },
);

test.each([
  ['wordpress', 'POST */pages', undefined],
  ['confluence', 'POST */content', 'the page in Confluence is incomplete'],
  ['notion', 'POST */pages', 'the page in Notion is incomplete'],
  ['ninjaone', 'POST */articles', 'couldn’t check that the screenshots show'],
] as const)(
  'a page that %s makes when Cancel comes is recorded and named',
  async (target, request, warning) => {
    const { site, publish, record } = await connected(target);
    site.fault(request, cancel);
    const result = await publish({ doc: long });
    expect(result.warning).toEqual(warning && expect.stringContaining(warning));
    expect(site.requests.at(-1)!.line).toMatch(request.replace(/.*\*/, ''));
    expect(record()!.id).toBe(result.id);
    expect(await publish()).toMatchObject({ id: result.id, updated: true });
  },
);

test('Cancel ends the wait for an access token', async () => {
  const { site, publish } = await connected('ninjaone');
  (site as NinjaStandIn).accessTokens.clear();
  site.fault('POST */token', cancelAndHang);
  expect(await publish()).toBeNull();
});

test.each([
  ['is lost', { id: 5 }, 'drop-answer'],
  ['breaks off', { id: 5 }, 'cut'],
  ['cannot be read', new Reply(200, '<b>Warning</b>{"id":5}'), null],
  ['names no page', {}, null],
] as const)(
  'a page that may have been made after Cancel is named when the answer %s',
  async (_, answer, fault) => {
    const { site, publish } = await connected('wordpress');
    site.route('POST */pages', () => {
      cancel();
      return answer;
    });
    if (fault) site.fault('POST */pages', fault);
    await expect(publish()).rejects.toThrow('already had the change and may still make it');
  },
);

test('a page that is made long after Cancel is recorded, and the next publication updates it', async () => {
  const { site, publish } = await connected('wordpress');
  let answer = () => {};
  site.fault('POST */pages', () => new Promise<void>((resolve) => (answer = resolve)));
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const told = expect(publish()).rejects.toThrow('may still make it');
  await expect.poll(() => site.received('POST */pages')).toHaveLength(1);
  cancel();
  vi.advanceTimersByTime(5000);
  await told;
  vi.useRealTimers();
  const next = publish();
  answer();
  expect(await next).toMatchObject({ updated: true });
});

test('a publication that is cancelled while it waits its turn never begins', async () => {
  const { site, publish } = await connected('wordpress');
  let answer = () => {};
  site.fault('POST */pages', () => new Promise<void>((resolve) => (answer = resolve)));
  const first = publish({ id: 'first' });
  await expect.poll(() => site.received('POST */pages')).toHaveLength(1);
  const second = publish();
  cancel();
  expect(await second).toBeNull();
  answer();
  await first;
  await publish({ id: 'third' });
  expect(site.received('POST */pages*')).toHaveLength(2);
});
