import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Point } from '@shared/geometry';
import { centerOf, rectContains } from '@shared/rects';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { beforeAll, expect, test } from 'vitest';
import { hasCompositor } from '../../src/platform/x11/compositor';
import { connectX11 } from '../../src/platform/x11/connection';
import { eventually } from '../support/eventually';
import { App } from './app';
import { Desktop } from './desktop';
import { makeGuide, showGuide } from './guides';

/** The controls of the other program's dialog when the guide is captured. */
const NAME = { x: 850, y: 338 };
const URGENT = { x: 560, y: 372 };
const PRINT = { x: 800, y: 406 };
/** How far the dialog is moved afterwards. */
const MOVE = { x: -300, y: 200 };

let desktop: Desktop;
let app: App;
let page: Page;
let guideId: string;

const moved = ({ x, y }: Point) => ({ x: x + MOVE.x, y: y + MOVE.y });
const steps = () => page.evaluate((guideId) => api.steps.list(guideId), guideId);
const folder = () => join(app.userData, 'data/guides', guideId);

beforeAll(async () => {
  desktop = await Desktop.start();
  app = App.start(desktop);
  page = await app.page();
  guideId = await page.evaluate(async () => (await api.guides.create({ title: 'Orders' })).id);
  const place = ['--posx=500', '--posy=300', '--width=600', '--height=300'];
  const fields = ['--field=Customer', '', '--field=Urgent:CHK', 'FALSE', '--field=Print:FBTN', 'true'];
  desktop.program('yad', '--form', '--title=Orders', ...place, ...fields);
  await eventually(async () => expect(await app.labelAt(PRINT)).toBe('Print'));

  await page.evaluate((guideId) => api.capture.start(guideId, { area: 'window', region: null }), guideId);
  const bar = await app.openedOverlay('control');
  for (const [index, control] of [NAME, URGENT, PRINT].entries()) {
    await desktop.click(control);
    await bar.getByText(`${index + 1} step`).waitFor();
  }
  await page.evaluate(() => api.capture.finish());
  expect((await steps()).map((step) => step.capture?.element?.name)).toEqual(['Customer', 'Urgent', 'Print']);
  await desktop.toWindow('Orders', 'windowmove', '--sync', '200', '500');
  await page.evaluate((guideId) => {
    location.hash = `#/guide/${guideId}`;
  }, guideId);
});

/** Presses one of the editor's buttons, and returns the overlay's page. */
async function start(button: string): Promise<Page> {
  await page.getByRole('button', { name: button, exact: true }).click();
  return app.openedOverlay('guideme');
}

/** A real click, which has to reach the card through the window's shape. */
async function press(overlay: Page, name: string): Promise<void> {
  const button = overlay.getByRole('button', { name, exact: true });
  // The card moves when its picture has loaded, and the window's shape follows a moment later.
  const place = await eventually(async () => {
    await overlay.waitForFunction(() => [...document.images].every((image) => image.complete));
    const { x, y } = centerOf((await button.boundingBox())!);
    await desktop.xdotool('mousemove', String(x - 1), String(y), 'mousemove', String(x), String(y));
    expect(await button.evaluate((element) => element.matches(':hover'))).toBe(true);
    return { x, y };
  });
  await desktop.click(place);
}

async function ringStandsOn(overlay: Page, control: Point): Promise<void> {
  await eventually(async () => {
    const ring = await overlay.locator('.guide-me-ring').boundingBox();
    expect(rectContains(ring!, control, -15), JSON.stringify({ ring, control })).toBe(true);
  });
}

test('the ring leads from control to control while the program keeps clicks and keys', async () => {
  const overlay = await start('Guide Me');
  await ringStandsOn(overlay, moved(NAME));
  // Whoever looks something up in the editor has it in front of the program. A window that has only just been minimised
  // goes back at once.
  await eventually(async () => {
    await desktop.toWindow('Dovra', 'windowactivate');
    await overlay.getByText('Looking for “Customer”').waitFor({ timeout: 3000 });
  });
  await desktop.toWindow('Dovra', 'windowminimize');
  await ringStandsOn(overlay, moved(NAME));
  await desktop.click(moved(NAME));
  await ringStandsOn(overlay, moved(URGENT));
  await press(overlay, 'Show screenshot');
  await overlay.locator('.step-image > svg').waitFor();
  expect(await desktop.focusedWindow()).toBe('Orders');
  await desktop.screenshot('guide-me');
  await desktop.click(moved(URGENT));
  await ringStandsOn(overlay, moved(PRINT));
  await desktop.click(moved(PRINT));
  await overlay.getByText('All done!').waitFor();
  await desktop.screenshot('guide-me-done');
  await press(overlay, 'Close');
  await expect.poll(() => desktop.focusedWindow()).toContain('Dovra');
  await expect.poll(() => app.overlay('guideme')).toBeUndefined();
});

test('a refresh retakes the moved window without the overlay or its dark layer', async () => {
  desktop.program('xcompmgr');
  await expect.poll(async () => hasCompositor(await connectX11())).toBe(true);
  const [old] = await steps();
  const overlay = await start('Refresh screenshots');
  await ringStandsOn(overlay, moved(NAME));
  await desktop.click(moved(NAME));
  await ringStandsOn(overlay, moved(URGENT));
  await desktop.screenshot('guide-me-refresh');
  await press(overlay, 'Capture');
  await ringStandsOn(overlay, moved(PRINT));
  await desktop.type('Ada');
  await press(overlay, 'Capture');
  await press(overlay, 'Review in Dovra');

  const review = page.getByRole('dialog', { name: 'Review refreshed screenshots' });
  // Ring, card or dimming in a picture would make it differ, as the name does in the last one.
  await review.getByText('3 new screenshots, 1 of them look different').waitFor();
  await review.getByRole('checkbox', { name: 'Use the new screenshot for step 3' }).uncheck();
  await review.getByRole('checkbox', { name: 'Use the new screenshot for step 1' }).check();
  await desktop.screenshot('guide-me-review');
  await review.getByRole('button', { name: 'Use 1 new screenshot' }).click();
  await page.getByText('Updated 1 screenshot. The old ones are in version history.').waitFor();

  const [fresh] = await steps();
  expect(fresh!.imagePath).not.toBe(old!.imagePath);
  expect(fresh!.capture?.element?.bounds).toEqual(old!.capture?.element?.bounds);
  const { width, height } = await sharp(join(folder(), old!.imagePath!)).metadata();
  expect(await sharp(join(folder(), fresh!.imagePath!)).metadata()).toMatchObject({ width, height });
  expect(readdirSync(folder())).toHaveLength(4);
});

test('quick clicks on “Next” go on from step to step', async () => {
  await showGuide(page, await makeGuide(page, 'Texts', { title: 'A' }, { title: 'B' }, { title: 'C' }));
  const overlay = await start('Guide Me');
  await overlay.getByRole('button', { name: 'Next', exact: true }).hover();
  for (const clickCount of [1, 2]) {
    await overlay.mouse.down({ clickCount });
    await overlay.mouse.up({ clickCount });
    await overlay.getByText(`${clickCount + 1} / 3`).waitFor();
  }
  await press(overlay, 'Exit Guide Me');
  await showGuide(page, guideId);
});

test('quitting during a walk ends every process', async () => {
  await ringStandsOn(await start('Guide Me'), moved(NAME));
  await app.quit();
  await expect.poll(() => app.processes()).toEqual([]);
});
