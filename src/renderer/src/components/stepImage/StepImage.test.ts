import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type BrowserPage, openBrowserPage } from '../../../../../test/support/browserPage';
import type { Drawing } from '../../../../../test/support/pictures/page';
import { sampleStep, takeSampleScreen } from '../../../../../test/support/pictures/samples';

declare const drawing: Drawing;

let opened: BrowserPage;
let screen: Uint8Array;

beforeAll(async () => {
  opened = await openBrowserPage('test/support/pictures/page.tsx');
  screen = await takeSampleScreen(opened.browser);
});

afterAll(() => opened.browser.close());

beforeEach(() => {
  opened.pictures.clear();
  opened.pictures.set('guide/screen.png', screen);
});

const show = (fields: Parameters<typeof sampleStep>[0]) =>
  opened.page.evaluate((step) => drawing.show(step), sampleStep(fields));

test('is named by the step’s title, or says what it is', async () => {
  await show({ title: 'Open the list' });
  await opened.page
    .getByRole('img', { name: 'Open the list' })
    .locator('image')
    .first()
    .waitFor({ state: 'attached' });
  await show({ title: '' });
  await opened.page.getByRole('img', { name: 'Step screenshot' }).waitFor();
});

test('keeps the crop’s proportions where the host limits the height', async () => {
  await opened.page.addStyleTag({ content: '.step-image { max-height: 300px }' });
  await show({ title: 'Cropped', crop: { x: 100, y: 100, width: 400, height: 200 } });
  const picture = opened.page.getByRole('img', { name: 'Cropped' }).and(opened.page.locator('svg'));
  expect(await picture.boundingBox()).toMatchObject({ x: 340, width: 600, height: 300 });
});

test('a picture that cannot be loaded can be tried again', async () => {
  await show({ imagePath: 'a #1.png' });
  const alert = opened.page.getByRole('alert', { name: 'Screenshot unavailable' });
  await alert.getByRole('button', { name: 'Replace screenshot…' }).waitFor();
  await alert.getByRole('button', { name: 'Retry screenshot' }).click();
  await alert.waitFor();
  opened.pictures.set('guide/a #1.png', screen);
  await alert.getByRole('button', { name: 'Retry screenshot' }).click();
  await opened.page.getByRole('img').and(opened.page.locator('svg')).waitFor();
});

test('a picture stays on screen while its step changes', async () => {
  await show({ title: 'Old' });
  const picture = opened.page.getByRole('img').and(opened.page.locator('svg'));
  const before = await picture.elementHandle();
  await show({ title: 'New', updatedAt: 'later' });
  await picture.locator('image[href*="later"]').first().waitFor({ state: 'attached' });
  expect(await before?.evaluate((element) => element.isConnected)).toBe(true);
});
