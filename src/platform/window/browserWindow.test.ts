import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import sharp from 'sharp';
import { beforeAll, expect, test, vi } from 'vitest';
import type { Desktop } from '../../../test/e2e/desktop';
import { EnginePage, startPageEngine } from '../../../test/support/enginePage';
import { eventually } from '../../../test/support/eventually';
import { ipcMain } from '../bridge/ipcMain';
import { currentEngine } from '../engine';
import { BrowserWindow } from './browserWindow';

let desktop: Desktop;

beforeAll(async () => {
  desktop = await startPageEngine();
  // The engine ends with its last window.
  new BrowserWindow({ show: false });
});

/** How much of the screen is red. */
async function redPixels(): Promise<number> {
  const shown = join(desktop.folder, 'screen.png');
  execFileSync('import', ['-window', 'root', shown], { env: desktop.env });
  const pixels = await sharp(shown).removeAlpha().raw().toBuffer();
  let red = 0;
  for (let at = 0; at < pixels.length; at += 3)
    if (pixels[at]! > 80 + Math.max(pixels[at + 1]!, pixels[at + 2]!)) red++;
  return red;
}

/** Closes the active window as its frame's button does. */
const pressClose = () => desktop.press('alt+F4');

test('a window is painted before it shows, and hides with its page as it was', async () => {
  const page = await EnginePage.open(desktop, { show: false });
  const { window } = page;
  expect(await desktop.windows()).not.toContain('Test page');
  window.show();
  await eventually(async () => expect(await desktop.windows()).toContain('Test page'));

  const closes = vi.fn((event) => {
    event.preventDefault();
    window.hide();
  });
  const stop = window.on('close', closes);
  await page.run(() => {
    document.title = 'Draft';
  });
  await eventually(() => expect(window.isFocused()).toBe(true));
  await pressClose();
  await eventually(() => expect(closes).toHaveBeenCalledTimes(1));
  await eventually(async () => expect(await desktop.windows()).not.toContain('Draft'));
  const look = () => page.run(() => [document.title, document.visibilityState]);
  await eventually(async () => expect(await look()).toEqual(['Draft', 'hidden']));

  window.show();
  await eventually(async () => expect(await look()).toEqual(['Draft', 'visible']));
  await eventually(async () => expect(await page.run(() => document.hasFocus())).toBe(true));
  stop();
  await pressClose();
  await eventually(() => expect(window.isDestroyed()).toBe(true));
});

test('a window with an open dialog is not withdrawn from under it', async () => {
  const { window } = await EnginePage.open(desktop);
  await eventually(() => expect(window.isFocused()).toBe(true));
  window.setEnabled(false);
  window.hide();
  await eventually(() => expect(window.isMinimized()).toBe(true));
  window.setEnabled(true);
  window.hide();
  window.show();
  await eventually(() => expect(window.isFocused()).toBe(true));
  window.destroy();
});

test('a window that has to go again as soon as it is back stays away', async () => {
  const { window } = await EnginePage.open(desktop);
  await eventually(() => expect(window.isFocused()).toBe(true));
  for (let round = 0; round < 5; round++) {
    window.minimize();
    // What brought it back may still be at work.
    await setTimeout(300);
    await eventually(() => expect(window.isMinimized()).toBe(true));
    window.restore();
    await eventually(() => expect(window.isFocused()).toBe(true), 1);
  }
  window.destroy();
});

test('a window that gets the keyboard stays under the others', async () => {
  const place = { x: 100, y: 100 };
  const below = await EnginePage.open(desktop, place);
  await eventually(() => expect(below.window.isFocused()).toBe(true));
  await below.run(() => {
    document.title = 'Below';
  });
  const above = await EnginePage.open(desktop, place);
  await eventually(() => expect(above.window.isFocused()).toBe(true));
  // As on a desktop where the keyboard follows the pointer.
  await desktop.toWindow('Below', 'windowfocus', '--sync');
  await eventually(async () => expect(await below.run(() => document.hasFocus())).toBe(true));
  await setTimeout(300);
  expect((await desktop.windows())[0]).toBe('Test page');
  for (const { window } of [below, above]) window.destroy();
});

test('a page that holds unsaved work keeps its window open', async () => {
  const page = await EnginePage.open(desktop);
  const closed = vi.fn();
  page.window.on('closed', closed);
  await page.run(() => {
    document.title = 'Asked 0';
    window.onbeforeunload = (event) => {
      event.preventDefault();
      document.title = document.title.replace(/\d/, (count) => String(Number(count) + 1));
    };
  });
  // When that only hides the window, nothing is lost and the page not even asked.
  const stop = page.window.on('close', (event) => {
    event.preventDefault();
    page.window.hide();
  });
  await eventually(() => expect(page.window.isFocused()).toBe(true));
  await eventually(async () => {
    await pressClose();
    expect(page.window.isVisible()).toBe(false);
  });
  expect(await page.run(() => document.title)).toBe('Asked 0');
  stop();
  page.window.show();
  expect(await page.window.requestClose()).toBe(false);
  await eventually(() => expect(page.window.isFocused()).toBe(true));
  await eventually(async () => {
    await pressClose();
    expect(await page.run(() => document.title)).toMatch(/Asked [2-9]/);
  });
  expect(closed).not.toHaveBeenCalled();
  await page.run(() => {
    window.onbeforeunload = null;
  });
  await eventually(async () => expect(await page.window.requestClose()).toBe(true));
  expect(closed).toHaveBeenCalledTimes(1);
});

test('an overlay stands exactly where it belongs, shows only its parts, and gives the keyboard back', async () => {
  const below = await EnginePage.open(desktop, { x: 100, y: 100 });
  const clicks = vi.fn();
  below.window.webContents.setWindowOpenHandler(clicks);
  await below.run(() => window.addEventListener('mousedown', () => void window.open('https://click/')));
  await eventually(() => expect(below.window.isFocused()).toBe(true));

  const screen = { x: 0, y: 0, width: 1600, height: 1000 };
  const overlay = await EnginePage.open(desktop, {
    ...screen,
    show: false,
    frame: false,
    skipTaskbar: true,
    enableLargerThanScreen: true,
  });
  overlay.window.setShape([{ x: 0, y: 0, width: 1600, height: 50 }]);
  overlay.window.show();
  await eventually(() => expect(overlay.window.isFocused()).toBe(true));
  await eventually(async () =>
    expect(await overlay.run(() => [screenX, screenY, innerWidth, innerHeight])).toEqual([0, 0, 1600, 1000]),
  );
  await eventually(async () => {
    await desktop.click({ x: 300, y: 300 });
    expect(clicks).toHaveBeenCalled();
  });

  overlay.window.focus();
  await eventually(() => expect(overlay.window.isFocused()).toBe(true));
  overlay.window.destroy();
  await eventually(() => expect(below.window.isFocused()).toBe(true));
  below.window.destroy();
});

test('a document prints with its pictures, without its scripts, and with an outline', async () => {
  const folder = join(desktop.folder, 'print');
  mkdirSync(folder);
  const script = '<script>document.body.textContent = "script"</script>';
  writeFileSync(join(folder, 'index.html'), `<h1>One</h1><p>Text</p><h1>Two</h1>${script}`);
  const window = new BrowserWindow({ show: false, page: { javascript: false } });
  await window.loadFile(join(folder, 'index.html'));
  const pdf = await window.webContents.printToPDF({
    width: 5,
    height: 5,
    outline: true,
    tagged: true,
    script: 'document.querySelector("p").outerHTML = "<h1>Ours</h1>"',
  });
  window.destroy();
  const text = Buffer.from(pdf).toString('latin1');
  expect(text).toMatch(/^%PDF/);
  const titles = [...text.matchAll(/\/Title \((.*?)\)/g)].map(([, title]) => title);
  expect(titles).toEqual(expect.arrayContaining(['One', 'Ours', 'Two']));
});

test('misspelt words are underlined, where the window wants it', async () => {
  for (const spellcheck of [true, false]) {
    const page = await EnginePage.open(desktop, { page: { spellcheck } });
    await page.run(() => {
      document.body.innerHTML = '<textarea></textarea>';
      document.querySelector('textarea')!.focus();
    });
    await eventually(() => expect(page.window.isFocused()).toBe(true));
    // What was typed before the dictionary was there is looked at only with the next words.
    await eventually(async () => {
      await desktop.type('A wrold apart ');
      await desktop.xdotool('sleep', '0.5');
      expect((await redPixels()) > 0).toBe(spellcheck);
    });
    page.window.destroy();
  }
});

test('windows come back at their route when the engine dies', async () => {
  const page = await EnginePage.open(desktop);
  await page.run(() => {
    location.hash = '/guide/7';
  });
  await expect.poll(() => page.window.webContents.getURL()).toMatch(/#\/guide\/7$/);
  const loaded = vi.fn();
  ipcMain.on('loaded', (_, hash) => loaded(hash));
  vi.spyOn(console, 'error').mockImplementation(() => {});
  (await currentEngine()).browser.kill();
  await eventually(() => expect(loaded).toHaveBeenCalledWith('#/guide/7'));
  expect(await page.run(() => document.title)).toBe('Test page');
});
