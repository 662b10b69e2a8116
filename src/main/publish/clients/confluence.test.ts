import { testDocument } from '@shared/export/testGuide';
import { describe, expect, test } from 'vitest';
import { CONFLUENCE_LOGIN, ConfluenceStandIn } from '../../../../test/support/publishing/confluenceStandIn';
import { started, testPublishing } from '../testPublishing';

async function connected(retired = false, spaceKey = 'OPS') {
  const site = await started(new ConfluenceStandIn(retired));
  const core = testPublishing('confluence');
  const confluence = { site: `${site.origin}/wiki/`, email: CONFLUENCE_LOGIN.email, spaceKey };
  core.settings.update({ publish: { confluence } });
  core.api.setSecret('confluence', CONFLUENCE_LOGIN.token);
  return { site, ...core };
}

describe.each([
  ['version 1', false],
  ['a site that answers 410', true],
])('with %s', (_, retired) => {
  test('a page at version 7 is updated with 8', async () => {
    const { site, publish } = await connected(retired);
    const { id, url } = await publish({ parentId: '42' });
    expect(url).toBe(`${site.origin}/wiki/spaces/OPS/pages/${id}`);
    site.pages.get(id)!.version = 7;
    expect(await publish({ title: 'Renamed' })).toMatchObject({ id, url, updated: true });
    expect([...site.pages.values()]).toMatchObject([
      { title: 'Renamed', parentId: '42', version: 8, attachments: new Set(['01-open.png']) },
    ]);
    expect(site.received('* /wiki/api/v2/*').length > 0).toBe(retired);
  });

  test('without a space key a space is chosen from the list', async () => {
    const { site, api, publish } = await connected(retired, '');
    await expect(publish()).rejects.toThrow('Enter the Confluence space key');
    const [space] = await api.destinations('confluence', '');
    const { id } = await publish({ parentId: space!.id });
    expect(site.pages.get(id)!.parentId).toBeUndefined();
  });
});

test('the markup is well-formed whatever the text holds', async () => {
  const { site, publish } = await connected();
  const description =
    '<ul><ul><ul><li>deep</li></ul></ul></ul><p>a&nbsp;&#8;&#xffff;\ud83d<br>]]></p><pre>\x1b[0m &copy;</pre>';
  const { id } = await publish({ doc: testDocument([{ id: 'a', title: '<b> & \v', description }]) });
  expect(site.pages.get(id)!.storage).toContain('<pre>[0m &amp;copy;</pre>');
});

test('a search cannot leave its quotes', async () => {
  const { site, api } = await connected();
  await api.destinations('confluence', 'a" or b\\');
  expect(site.requests[0]!.query.get('cql')).toBe('space="OPS" and type=page and title~"a or b\\\\*"');
});
