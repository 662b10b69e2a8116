import { expect, test } from 'vitest';
import { requireSameSite, withSite } from './siteOfRecord';

const page = (url: string, connection?: string, title = '') => ({ id: '5', url, at: '', title, connection });
const published = (site: string) => page('', withSite({ id: '5', url: '', updated: false }, site).connection);
const en = 'https://example.com/en';
const root = 'https://example.com';
const inner = 'https://inner.example/it';

test.each([
  ['the scheme and "www."', page('http://www.example.com/?p=5'), root, true],
  ['another host', page('https://example.com/setup'), 'https://blog.example.com', false],
  ['its own site', published(en), `${en}/`, true],
  ['another path', published(en), 'https://example.com/de', false],
  ['a site below its own', published(root), en, false],
  ['an older record of its host', page('https://front.example/x', 'example.com'), root, true],
  ['an older record of its page', page('https://example.com/it/setup', 'inner.example'), inner, true],
  ['an older record of another page', page('https://example.com/x', 'inner.example'), inner, false],
  ['an older page of another path', page('https://example.com/en/setup/'), 'https://example.com/de', false],
  ['an older draft of a site below', page('https://example.com/de/?page_id=5'), root, false],
  ['an older page that the site has nested', page('https://example.com/it/setup/'), root, true],
  ['an older page that was moved', page('https://example.com/docs/setup/', undefined, 'Setup'), root, true],
  ['an older page of a site below', page('https://example.com/de/setup/'), root, false],
])('%s', async (_, record, site, same) => {
  const there = { link: 'https://example.com/it/setup/', title: 'Setup' };
  const answer = requireSameSite('wordpress', record, site, async () => there);
  if (same) await answer;
  else await expect(answer).rejects.toThrow('different');
});

const then = '2026-01-02T03:04:59Z';
const later = '2026-01-02T04:04:00Z';

test.each([
  ['the page from then', { title: 'Setup', changedAt: then }, true],
  ['a later page of the same title', { title: 'Setup', changedAt: later }, false],
  ['a page of another title', { title: 'Welcome', changedAt: then }, false],
  ['the renamed page', { firstLink: 'https://example.com/en/setup/' }, true],
  ['the moved page', { title: 'Setup', firstLink: 'http://www.example.com/en/?page_id=5' }, true],
  ['a page made on a site beside it', { title: 'Setup', firstLink: 'https://example.com/de/setup/' }, false],
  ['a page made on the new site', { title: 'Setup', firstLink: 'https://example.com/en/new/setup/' }, false],
])('on a new address, %s under the recorded id', async (_, there, same) => {
  const url = 'https://example.com/en/setup/';
  const record = { ...published(en), url, title: 'Setup', at: '2026-01-02T03:05:00.000Z' };
  const answer = requireSameSite('wordpress', record, `${en}/new`, async () => there);
  if (same) await answer;
  else await expect(answer).rejects.toThrow('different');
});
