import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { type Browser, chromium } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { defaultExportOptions, type ExportOptions } from '../options';
import { testDocument, testGuide } from '../testGuide';
import { renderHtml } from './page';

const TITLE = '</title><script>alert(1)</script>';
const PICTURE = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';
const axe = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

const doc = testDocument(
  [
    {
      id: 'a',
      title: TITLE,
      description: `<p>Go to <a href="step:b">the next</a><img src=x onerror=alert(1)></p><pre><code>${'wide '.repeat(99)}</code></pre>`,
      imagePath: '01.png',
      settings: {
        branches: [{ id: '1', label: 'It works', target: 'b' }],
        textBlocks: (['info', 'warning', 'success', 'error', 'dark'] as const).map((type) => ({
          id: type,
          type,
          position: 'after-image',
          title: '',
          description: '<p>Mind <a href="https://example.com">this</a></p>',
        })),
      },
    },
    { id: 'b', title: 'Part two', settings: { contentBlock: true } },
    { id: 'c', parentId: 'b', title: `Open ${'Quarterly_Reports_'.repeat(6)}` },
  ],
  { guide: testGuide({ title: TITLE, description: '<p>Hello</p>' }) },
);

function render(options: Partial<ExportOptions> = {}): string {
  return renderHtml({
    doc,
    options: { ...defaultExportOptions, ...options },
    mode: 'html',
    imageSrc: () => PICTURE,
  });
}

describe('in a browser', () => {
  let browser: Browser;
  beforeAll(async () => {
    browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] });
  });
  afterAll(() => browser.close());

  async function open(html: string) {
    const page = await browser.newPage({ viewport: { width: 390, height: 800 } });
    const surprises: string[] = [];
    page.on('dialog', (dialog) => {
      surprises.push(dialog.message());
      return dialog.dismiss();
    });
    await page.route('**/*', (route, request) => {
      surprises.push(request.url());
      return route.abort();
    });
    await page.setContent(html);
    return { page, surprises };
  }

  it('shows texts literally, runs only its own script and fetches nothing', async () => {
    const injected = '<script>alert(2)</script><img src="https://example.com/pixel.png">';
    const { page, surprises } = await open(render().replace('</main>', `${injected}</main>`));
    expect(await page.title()).toBe(TITLE);
    expect(await page.locator('h1').textContent()).toBe(TITLE);
    expect(await page.locator('#step-a h2').textContent()).toBe(TITLE);

    await page.locator('.shot img').click();
    expect(await page.locator('.zoom img').getAttribute('src')).toBe(PICTURE);
    await page.keyboard.press('Escape');
    expect(await page.locator('.zoom').count()).toBe(0);
    expect(surprises).toEqual([]);
  });

  it.each([
    ['light', {}],
    ['dark, with checkboxes and without a cover', { theme: 'dark', checkboxes: true, coverPage: false }],
  ] as [string, Partial<ExportOptions>][])('is accessible and fits a phone: %s', async (_, options) => {
    const { page } = await open(render(options));
    const violations = await page.evaluate(
      `${axe}; axe.run().then(({ violations }) => violations.map((found) => found.id + found.nodes[0].html))`,
    );
    expect(violations).toEqual([]);
    expect(await page.evaluate('document.documentElement.scrollWidth')).toBe(390);
  });
});

it('follows the options', () => {
  const plain = render({ numbering: false, toc: false, includeIntro: false, coverPage: false });
  expect(plain).not.toMatch(/class="(?:badge|toc|cover|intro|num)/);
  const cover = {
    ...defaultExportOptions.cover,
    subtitle: ' [[Client]] ',
    logo: 'https://example.com/x.png',
    showDate: false,
  };
  const page = renderHtml({
    doc,
    options: { ...defaultExportOptions, cover },
    mode: 'html',
    imageSrc: () => '',
    values: { Client: 'A & B' },
  });
  expect(page).toContain('<p class="subtitle">A &amp; B</p><p class="meta">2 steps</p></header>');
});
