import { expect, it } from 'vitest';
import { BUILT_IN_TEMPLATES } from '../template/builtInTemplates';
import { band, basePage } from '../template/parts';
import { bandTemplate, bandUsed, effectiveMargins } from './bands';

const [modern, sop] = BUILT_IN_TEMPLATES as [(typeof BUILT_IN_TEMPLATES)[0], (typeof BUILT_IN_TEMPLATES)[0]];
const PICTURE = 'data:image/png;base64,iVBORw0KGgo=';

it('makes room for the bands', () => {
  expect(effectiveMargins(modern).top).toBe(18);
  expect(effectiveMargins(sop).top).toBe(24);
  const { header } = modern;
  const withLogo = { ...header, left: { ...header.left, image: PICTURE, imageHeight: 60 } };
  expect(effectiveMargins({ ...modern, header: withLogo }).top).toBe(4 + 40 + 3);
  expect(effectiveMargins({ ...modern, header: { ...withLogo, enabled: false } }).top).toBe(18);
});

it('is not used for a picture that would be fetched', () => {
  const empty = band({});
  const remote = { ...empty, left: { ...empty.left, image: 'https://example.com/logo.png' } };
  expect(bandUsed(remote)).toBe(false);
  expect(bandUsed({ ...remote, left: { ...remote.left, image: PICTURE } })).toBe(true);
});

it('counts pages, whatever the placeholders say', () => {
  const footer = band({ left: '[[Owner]]', center: 'Page [[Page]] of [[Pages]]' });
  const html = bandTemplate(footer, 'footer', basePage.margins, 0, { Page: 'x', Owner: '<b>&' });
  expect(html).toContain('Page <span class="pageNumber"></span> of <span class="totalPages"></span>');
  expect(html).toContain('&lt;b&gt;&amp;');
});
