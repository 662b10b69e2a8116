import { chromium } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { renderDemo } from '../src/shared/export/demo/renderDemo';
import { defaultExportOptions } from '../src/shared/export/options';
import { testDocument, testGuide } from '../src/shared/export/testGuide';

test('a reader clicks and keys through the demo in a browser', async () => {
  const title = '</script><b>Hi';
  const branches = [{ id: 'done', label: 'It works', target: 'end' }];
  const doc = testDocument(
    [
      { id: 'a', title, imagePath: 'a.png' },
      { id: 'b', settings: { branches } },
      { id: 'c', description: `<p>${'Read on. '.repeat(2000)}</p><p><a href="step:a">Again</a></p>` },
    ],
    { guide: testGuide({ title }) },
  );
  doc.steps[0]!.hotspot = { x: 0.5, y: 0.1, width: 0.1, height: 0.1 };
  const imageSrc = () => 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>';
  const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] });
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  const requests: string[] = [];
  page.on('request', (request) => requests.push(request.url()));
  await page.setContent(renderDemo({ doc, options: defaultExportOptions, imageSrc }));
  const press = async (name: string, key: string) => {
    await page.getByRole('button', { name, exact: true }).press(key);
    return page.locator('#count').innerText();
  };

  expect(await page.locator('h1').innerText()).toBe(title);
  expect(await press('Start', 'Space')).toBe('1 / 3');
  await page.locator('img').click({ position: { x: 5, y: 5 } });
  expect(await page.locator('.tip.nudge').count()).toBe(1);
  expect(await press('Next step', 'Enter')).toBe('2 / 3');
  expect(await press('If it works → finish', 'Space')).toBe('Done');
  expect(await press('Back', 'Space')).toBe('2 / 3');
  expect(await press('Back', 'Home')).toBe('');

  for (const expected of ['1 / 3', '2 / 3', '3 / 3']) {
    await page.keyboard.press('ArrowRight');
    expect(await page.locator('#count').innerText()).toBe(expected);
  }
  expect(await page.locator('.card').evaluate((card) => card.scrollTop)).toBe(0);
  for (let count = 0; count < 3; count += 1) await page.keyboard.press('Space');
  expect(await page.locator('h1').innerText()).toBe('All done!');
  await press('Back', 'Space');
  await page.getByRole('link', { name: 'Again' }).click();
  expect(await page.locator('#count').innerText()).toBe('1 / 3');
  expect(requests).toEqual([]);
});
