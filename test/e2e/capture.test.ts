import { join } from 'node:path';
import { isBlur } from '@shared/annotations';
import type { CaptureTarget } from '@shared/capture';
import type { Point, Rect } from '@shared/geometry';
import type { Step } from '@shared/records';
import { centerOf, growRect } from '@shared/rects';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { connectX11 } from '../../src/platform/x11/connection';
import { App } from './app';
import { Desktop } from './desktop';
import { filesHolding } from './filesHolding';

/** Where the dialog of the other program stands, and its controls in it. */
const DIALOG = { x: 500, y: 300, width: 600, height: 300 };
const SAVE = { x: 1050, y: 598 };
const NAME = { x: 850, y: 338 };
const CODE = { x: 850, y: 378 };
const SCREEN = { width: 1600, height: 1000 };
/** A busy computer takes many seconds to read the text of a picture, and reads one after the other. */
const READING = { timeout: 45_000 };

let desktop: Desktop;
let app: App;
let page: Page;
let guideId: string;

beforeAll(async () => {
  desktop = await Desktop.start();
  app = App.start(desktop);
  page = await app.page();
});

beforeEach(async () => {
  guideId = await page.evaluate(async () => (await api.guides.create({ title: 'Customers' })).id);
  const { x, y, width, height } = DIALOG;
  const place = [`--posx=${x}`, `--posy=${y}`, `--width=${width}`, `--height=${height}`];
  const fields = ['--field=Customer name', '', '--field=Code:H', '', '--field=Contact', 'ada@example.com'];
  const form = desktop.program(
    'yad',
    '--form',
    '--title=Customers',
    ...place,
    ...fields,
    '--button=Save file:0',
  );
  await expect.poll(() => app.labelAt(SAVE)).toBe('Save file');
  // The next test would take this dialog for its own, which would then open in the middle of it.
  return async () => {
    form.kill();
    await expect.poll(() => desktop.windows()).not.toContain('Customers');
  };
});

/** Starts a capture and answers its control bar. */
async function capture(target: CaptureTarget = { area: 'screen', region: null }): Promise<Page> {
  await page.evaluate(([guideId, target]) => api.capture.start(guideId, target), [guideId, target] as const);
  return app.openedOverlay('control');
}

/** The control bar closes a moment after the capture has ended. */
async function finish() {
  await page.evaluate(() => api.capture.finish());
  await expect.poll(() => app.overlay('control')).toBeUndefined();
}

/** Where a button of the control bar stands on the screen. */
async function placeOf(bar: Page, name: string): Promise<Point> {
  const { x, y } = centerOf((await bar.getByRole('button', { name }).boundingBox())!);
  return bar.evaluate(([x, y]) => ({ x: screenX + x, y: screenY + y }), [x, y] as const);
}
const steps = () => page.evaluate((guideId) => api.steps.list(guideId), guideId);
const titles = async () => (await steps()).map((step) => step.title);

const screenshotOf = ({ imagePath }: Step) => join(app.userData, 'data/guides', guideId, imagePath!);

/** The mean brightness of a part of a screenshot, from 0 to 255. */
async function brightness(step: Step, { x, y, width, height }: Rect): Promise<number> {
  const part = await sharp(screenshotOf(step)).extract({ left: x, top: y, width, height }).toBuffer();
  const { channels } = await sharp(part).stats();
  return Math.round((channels[0]!.mean + channels[1]!.mean + channels[2]!.mean) / 3);
}

test('what is done in another program becomes steps that show the screen of that moment', async () => {
  const bar = await capture();
  await desktop.waitForFocus('Customers');
  await desktop.screenshot('capture-bar');
  await desktop.click(SAVE, 3);
  await desktop.type('Ada');
  // Closes the dialog.
  await desktop.click(SAVE);
  await bar.getByText('3 steps').waitFor();
  await bar.getByRole('button', { name: 'Finish' }).click();
  await expect.poll(() => desktop.windows()).toContain('Dovra');

  const made = await steps();
  expect(made.map((step) => step.title)).toEqual([
    'Right-click "Save file"',
    'Type "Ada" in "Customer name"',
    'Click "Save file"',
  ]);
  expect(made[2]).toMatchObject({
    click: SAVE,
    capture: { app: 'yad', window: 'Customers', element: { name: 'Save file', controlType: 'Button' } },
  });
  const { bounds } = made[2]!.capture!.element!;
  expect(made[2]!.annotations).toContainEqual(
    expect.objectContaining({ kind: 'click-marker', shape: 'outline', ...growRect(bounds!, 4) }),
  );
  expect(centerOf(bounds!).x).toBeCloseTo(SAVE.x, -2);
  for (const step of made) {
    await expect(sharp(screenshotOf(step)).metadata()).resolves.toMatchObject(SCREEN);
    expect(await brightness(step, bounds!)).toBeGreaterThan(180);
    // The desktop is black, and the control bar stands here.
    expect(await brightness(step, { x: 0, y: 0, width: SCREEN.width, height: 100 })).toBe(0);
  }

  // Nobody typed the address in the dialog: it is read from the screenshot.
  const blurs = async () =>
    (await steps()).map((step) => step.annotations.filter(isBlur).map(({ reason }) => reason));
  await expect.poll(blurs, READING).toEqual([['email'], ['email'], ['email']]);
});

test('a click counts as soon as the main window is gone', async () => {
  const started = capture();
  await expect.poll(() => desktop.windows(), { interval: 5 }).not.toContain('Dovra');
  await desktop.xdotool('mousemove', String(NAME.x), String(NAME.y), 'click', '1');
  const bar = await started;
  await bar.getByText('1 step').waitFor();
  await finish();
  expect(await brightness((await steps())[0]!, { ...SCREEN, x: 0, y: 0, height: 250 })).toBe(0);
});

test('the window that comes back keeps the keyboard', async () => {
  const { X } = await connectX11();
  const window = Number(await desktop.xdotool('search', '--name', '^Dovra$'));
  const changes: string[] = [];
  X.ChangeWindowAttributes(window, { eventMask: X.eventMask.FocusChange });
  X.on('event', ({ name, wid, mode }) => {
    if (wid === window && name.startsWith('Focus') && mode === 0) changes.push(name);
  });
  for (let round = 0; round < 3; round++) {
    await capture();
    await desktop.waitForFocus('Customers');
    changes.length = 0;
    await finish();
    await desktop.waitForFocus('Dovra');
    expect(changes).toEqual(['FocusIn']);
  }
});

test('a double click on "Finish" brings no program to the front that stands below', async () => {
  await desktop.toWindow('Customers', 'windowmove', '600', '0');
  const { x, y } = await placeOf(await capture(), 'Finish');
  const twice = ['click', '--repeat', '2', '--delay', '200', '1'];
  await desktop.xdotool('mousemove', String(x), String(y), 'sleep', '0.5', ...twice);
  await expect.poll(() => app.overlay('control')).toBeUndefined();
  await desktop.waitForFocus('Dovra');
});

test('a capture that begins right after another one keeps its control bar', async () => {
  const before = await capture();
  await page.evaluate(() => api.capture.finish());
  await capture();
  await expect.poll(() => before.isClosed()).toBe(true);
  await expect.poll(() => desktop.windows()).toContain('Dovra capture');
  expect(await page.evaluate(async () => (await api.capture.state()).status)).toBe('capturing');
  await finish();
});

test('a title that is still being typed on the control bar is kept', async () => {
  const typed = ['First', 'Second', 'Third', 'Fourth'];
  for (const [index, title] of typed.entries()) {
    const bar = await capture();
    await page.evaluate(() => api.capture.captureNow());
    await expect.poll(steps).toHaveLength(index + 1);
    await bar.getByRole('textbox', { name: 'Latest step title' }).fill(title);
    await finish();
  }
  await expect.poll(titles).toEqual(typed);
});

test('sensitive text that was typed is kept nowhere', async () => {
  await capture();
  // Nobody types before the field shows that it has the keyboard.
  await desktop.click(CODE);
  await expect.poll(steps).toHaveLength(1);
  await desktop.type('hunter2');
  await desktop.click(NAME);
  await expect.poll(steps).toHaveLength(3);
  await desktop.type('4111 1111 1111 1111');
  await desktop.press('Return');
  await expect.poll(steps).toHaveLength(4);
  await finish();

  const [, password, , card] = await steps();
  expect(password).toMatchObject({
    title: 'Enter your password in "Code"',
    capture: { typed: { text: null, secret: true } },
  });
  expect(password!.annotations).toContainEqual(expect.objectContaining({ reason: 'password' }));
  expect(card!.title).toBe('Type "•••• 1111" in "Customer name" and press Enter');
  const field = card!.capture!.element!.bounds!;
  expect(card!.annotations).toContainEqual(
    expect.objectContaining({ kind: 'blur', reason: 'card', ...field }),
  );

  // On a busy computer, Enter may close the dialog before it is pictured, and then there is no text to read.
  const isRead = async () => (await steps()).every((step) => step.ocrText !== null);
  await expect.poll(isRead, READING).toBe(true);
  for (const secret of ['hunter2', '4111 1111', '41111111'])
    expect(filesHolding(app.userData, secret)).toEqual([]);
});

test('a capture can rest, take steps back and end in the middle of typing', async () => {
  const region = { x: 480, y: 280, width: 700, height: 350 };
  const bar = await capture({ area: 'region', region });
  await expect.poll(() => app.overlay('frame')).toBeDefined();
  const outline = app.overlay('frame');
  await page.evaluate(() =>
    Promise.all([false, true].map((visible) => api.capture.setFrameVisible(visible))),
  );
  await expect.poll(() => [undefined, outline].includes(app.overlay('frame'))).toBe(false);
  await desktop.click(SAVE, 3);
  await bar.getByText('1 step').waitFor();
  await desktop.screenshot('capture-region');
  await bar.getByRole('button', { name: 'Pause' }).click();
  await bar.getByText('Paused').waitFor();
  await desktop.click(SAVE, 3);
  await bar.getByRole('button', { name: 'Resume' }).click();
  await bar.getByText('Capturing').waitFor();
  expect(await titles()).toEqual(['Right-click "Save file"']);

  await bar.getByRole('button', { name: 'Undo last step' }).click();
  await bar.getByText('0 steps').waitFor();
  await desktop.xdotool('mousemove', String(CODE.x), String(CODE.y));
  await page.evaluate(() => api.capture.captureNow());
  const title = bar.getByRole('textbox', { name: 'Latest step title' });
  await expect.poll(() => title.inputValue()).toBe('Click "Code"');
  await title.fill('The code');
  await title.press('Enter');

  await desktop.click(NAME);
  await desktop.type('Grace');
  await finish();
  expect(await titles()).toEqual(['The code', 'Click "Customer name"', 'Edit "Customer name"']);
  const [first] = await steps();
  await expect(sharp(screenshotOf(first!)).metadata()).resolves.toMatchObject({ width: 700, height: 350 });
  expect(first!.click).toEqual({ x: CODE.x - region.x, y: CODE.y - region.y });
  const settings = await page.evaluate(() => api.settings.get());
  expect(settings.capture).toMatchObject({ lastArea: 'region', lastRegion: region });
});

test('the button on the control bar takes the window in use as it is', async () => {
  const bar = await capture({ area: 'window', region: null });
  await desktop.click(await placeOf(bar, 'Capture now'));
  await bar.getByText('1 step').waitFor();
  await finish();
  const [step] = await steps();
  expect(step).toMatchObject({ title: '', click: null, capture: { app: 'yad', window: 'Customers' } });
  expect(step!.annotations.filter((mark) => !isBlur(mark))).toEqual([]);
  const picture = await sharp(screenshotOf(step!)).metadata();
  expect(picture.width).toBeLessThan(DIALOG.width + 20);
});

test('closing the control bar ends the capture', async () => {
  const bar = await capture();
  await bar.getByText('0 steps').waitFor();
  await expect.poll(() => desktop.windows()).toContain('Dovra capture');
  await desktop.toWindow('Dovra capture', 'windowactivate', '--sync');
  await desktop.press('alt+F4');
  await page.waitForURL(`**/*#/guide/${guideId}`);
  expect(await page.evaluate(async () => (await api.capture.state()).status)).toBe('idle');
});

test('the compatible way to take screenshots shows the same', async () => {
  const useCompatible = (compatibilityCapture: boolean) =>
    page.evaluate((general) => api.settings.update({ general }), { compatibilityCapture });
  await useCompatible(true);
  const partlyOffScreen = { x: 1000, y: 500, width: 800, height: 200 };
  for (const target of [undefined, { area: 'region', region: partlyOffScreen }] as const) {
    await capture(target);
    await page.evaluate(() => api.capture.captureNow());
    await finish();
  }
  await useCompatible(false);
  const [whole, part] = await steps();
  expect(await brightness(whole!, { x: 0, y: 0, width: SCREEN.width, height: 100 })).toBe(0);
  expect(await brightness(whole!, DIALOG)).toBeGreaterThan(180);
  await expect(sharp(screenshotOf(part!)).metadata()).resolves.toMatchObject({ width: 800, height: 200 });
  expect(await brightness(part!, { x: 0, y: 0, width: 100, height: 100 })).toBeGreaterThan(180);
});

test('the person picks a region from the frozen screen', async () => {
  await page.evaluate((guideId) => api.capture.setActiveGuide(guideId), guideId);
  const picked = page.evaluate(() => api.capture.pickRegion());
  const picker = await app.regionPicker();
  await desktop.screenshot('region-picker');
  // No capture begins beneath it.
  await desktop.press('ctrl+alt+r');
  await desktop.drag({ x: 500, y: 300 }, { x: 1100, y: 600 });
  await expect.poll(() => picker.locator('.region-picker-size').allTextContents()).toEqual(['600 × 300']);
  await desktop.press('Return');
  expect(await picked).toEqual({ x: 500, y: 300, width: 600, height: 300 });
  expect(await page.evaluate(async () => (await api.capture.state()).status)).toBe('idle');
  await expect.poll(() => desktop.windows()).toContain('Dovra');
});

test('hotkeys start, add to and end a capture while another program is in use', async () => {
  await page.evaluate((guideId) => api.capture.setActiveGuide(guideId), guideId);
  const status = () => page.evaluate(async () => (await api.capture.state()).status);
  expect(await page.evaluate(() => api.capture.hotkeyStatus())).toMatchObject({ startStop: 'ok' });

  // The second press comes before the control bar is there.
  await desktop.press('ctrl+alt+r', 'ctrl+alt+r');
  await page.waitForURL(`**/*#/guide/${guideId}`);
  expect(await status()).toBe('idle');

  await desktop.press('ctrl+alt+r');
  await expect.poll(status).toBe('capturing');
  await expect.poll(() => desktop.windows()).toContain('Dovra capture');
  await desktop.xdotool('mousemove', String(NAME.x), String(NAME.y));
  await desktop.press('ctrl+alt+c');
  await expect.poll(titles).toEqual(['Click "Customer name"']);
  await desktop.press('ctrl+alt+r');
  await expect.poll(status).toBe('idle');
});
