import { chromium } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { renderDemo } from '../src/shared/export/demo/renderDemo';
import { defaultExportOptions } from '../src/shared/export/options';
import { testDocument, testGuide } from '../src/shared/export/testGuide';

test('a reader clicks and keys through the demo in a browser', async () => {
  const title = '</script><b>Hi';
  const branches = [{ id: 'done', label: 'It works', target: 'end' }];
  const doc = testDocument(
    [{ id: 'a', title, imagePath: 'a.png' }, { id: 'b', settings: { branches } }, { id: 'c' }],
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
  expect(requests).toEqual([]);
});
