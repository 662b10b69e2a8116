import { type Browser, chromium } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { renderDemo } from './demo/renderDemo';
import { defaultExportOptions } from './options';
import { renderTemplateBody } from './print/body';
import { emptySop } from './sop';
import { BUILT_IN_TEMPLATES } from './template/builtInTemplates';
import { testDocument } from './testGuide';
import { renderHtml } from './web/page';

let browser: Browser;
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] });
});
afterAll(() => browser.close());

const HEBREW = 'שמור את Word.';
const ARABIC = 'انقر هنا.';
const doc = testDocument([
  { id: 'a', title: HEBREW, description: `<p>Save it.</p><ul><li>${ARABIC}</li></ul>` },
]);
const shared = { doc, imageSrc: () => '' };

test.each([
  [
    'PDF',
    renderTemplateBody({ ...shared, template: BUILT_IN_TEMPLATES[0]!, sop: emptySop, values: {} }).html,
  ],
  ['web page', renderHtml({ ...shared, options: defaultExportOptions, mode: 'html' })],
  ['demo', renderDemo({ ...shared, options: { ...defaultExportOptions, includeIntro: false } })],
])('%s: every text is set in its own direction', async (format, html) => {
  const page = await browser.newPage();
  await page.setContent(html);
  if (format === 'demo') await page.getByRole('button', { name: 'Start', exact: true }).click();
  /** Where the full stop stands, seen from the first letter. */
  const stops = await page.evaluate(
    (texts) => {
      const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
      const found: Record<string, string> = {};
      for (let node = walker.nextNode(); node; node = walker.nextNode()) {
        const text = node.textContent!;
        if (!texts.includes(text) || !node.parentElement!.checkVisibility()) continue;
        const left = (at: number) => {
          const range = document.createRange();
          range.setStart(node!, at);
          range.setEnd(node!, at + 1);
          return range.getBoundingClientRect().left;
        };
        found[text] = left(text.length - 1) < left(0) ? 'left' : 'right';
      }
      return found;
    },
    [HEBREW, 'Save it.', ARABIC],
  );
  expect(stops).toEqual({ [HEBREW]: 'left', 'Save it.': 'right', [ARABIC]: 'left' });
  await page.close();
});
