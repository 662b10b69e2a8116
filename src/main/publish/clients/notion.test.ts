import { testDocument } from '@shared/export/testGuide';
import { expect, test } from 'vitest';
import {
  NOTION_PARENT,
  NOTION_SECRET,
  NotionStandIn,
} from '../../../../test/support/publishing/notionStandIn';
import { started, testPublishing } from '../testPublishing';

async function connected() {
  const notion = await started(new NotionStandIn());
  const core = testPublishing('notion', `${notion.origin}/v1/`);
  const parentId = `https://www.notion.so/Wiki-${NOTION_PARENT.replaceAll('-', '')}?pvs=4`;
  core.settings.update({ publish: { notion: { parentId } } });
  core.api.setSecret('notion', NOTION_SECRET);
  return { notion, ...core };
}

const described = (description: string) => ({ doc: testDocument([{ id: 'a', description }]), images: [] });

test('names the account and finds pages', async () => {
  const { api } = await connected();
  expect(await api.test('notion')).toBe('Dovra in Acme');
  expect(await api.destinations('notion', 'wi')).toEqual([{ id: NOTION_PARENT, title: 'Wiki' }]);
});

test('250 blocks go as 100, 100 and 50, and an update replaces all but what holds sub-pages', async () => {
  const { notion, publish } = await connected();
  const { id } = await publish(described('<p>Line</p>'.repeat(249)));
  expect(notion.requests.map(({ json }) => json.children.length)).toEqual([100, 100, 50]);

  notion.children.set('columns', [{ id: 'inner', type: 'child_page' }]);
  notion.children
    .get(id)!
    .splice(
      120,
      0,
      { id: 'page', type: 'child_page' },
      { id: 'table', type: 'child_database' },
      { id: 'columns', type: 'column_list', has_children: true },
    );
  expect(await publish()).toEqual({ id, url: `https://notion.test/${id}`, updated: true });
  expect(notion.children.get(id)!.map(({ type }) => type)).toEqual([
    'child_page',
    'child_database',
    'column_list',
    'heading_2',
    'image',
  ]);
});

test.each([
  ['many marks', '<b>a</b>b'.repeat(130), 'ab'.repeat(130)],
  ['a pair at the cut', `a${'😀'.repeat(1500)}`, `a${'😀'.repeat(1500)}`],
  ['more than a request holds', '語'.repeat(400_000), '語'.repeat(400_000)],
])('a paragraph with %s arrives whole', async (_, html, text) => {
  const { notion, publish } = await connected();
  const { id } = await publish(described(`<p>${html}</p>`));
  const items = notion.children.get(id)!.flatMap(({ paragraph }) => paragraph?.rich_text ?? []);
  expect(items.map((item) => item.text.content).join('') === text).toBe(true);
});
