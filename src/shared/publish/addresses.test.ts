import { expect, it } from 'vitest';
import { notionId, siteUrl } from './addresses';

it.each([
  [' example.com/blog/?p=1 ', 'https://example.com/blog'],
  ['http://localhost:8080/', 'http://localhost:8080'],
  ['http://example.com', null],
  ['', null],
])('cleans the site address %j', (typed, site) => {
  expect(siteUrl(typed)).toBe(site);
});

it.each([
  [`https://www.notion.so/Cafe-${'AB'.repeat(16)}?pvs=4`, 'abababab-abab-abab-abab-abababababab'],
  ['a'.repeat(31), null],
])('finds the Notion page in %j', (typed, id) => {
  expect(notionId(typed)).toBe(id);
});
