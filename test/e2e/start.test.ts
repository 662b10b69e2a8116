import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { unzipSync } from 'fflate';
import type { Page } from 'playwright-core';
import { beforeAll, expect, test, vi } from 'vitest';
import { findBrowser } from '../../src/platform/engine/findBrowser';
import { eventually } from '../support/eventually';
import { App } from './app';
import { Desktop, whenFileEnds } from './desktop';
import { makeGuide } from './guides';

let desktop: Desktop;
let app: App;
let page: Page;

beforeAll(async () => {
  desktop = await Desktop.start();
  mkdirSync(join(desktop.folder, 'Documents'));
  app = App.start(desktop, { env: { HOME: desktop.folder } });
  page = await app.page();
});

test('the window shows the library', async () => {
  await expect.poll(() => desktop.windows()).toContain('Dovra');
  await desktop.screenshot('start');
  expect(await page.evaluate(() => api.guides.list())).toEqual([]);
});

test('pages reach pictures of guides and no other file, previews reach nothing', async () => {
  const answers = await page.evaluate(async () => {
    const { id } = await api.guides.create({ title: 'Setup' });
    const canvas = Object.assign(document.createElement('canvas'), { width: 2, height: 2 });
    const png = await new Promise<Blob>((done) => canvas.toBlob((blob) => done(blob!)));
    const bytes = new Uint8Array(await png.arrayBuffer());
    const [step] = await api.steps.addImages(id, [bytes], null);
    const get = async (path: string) => {
      const answer = await fetch(`vl-img://${id}/${path}`);
      return [answer.status, answer.ok ? (await answer.blob()).size === bytes.length : await answer.text()];
    };
    return [await get(step!.imagePath!), await get('..%2F..%2Fdovra.db')];
  });
  expect(answers).toEqual([
    [200, true],
    [404, 'Not found'],
  ]);

  const address = await page.evaluate(() =>
    api.export.preview('<p></p><script>document.querySelector("p").textContent = typeof api</script>'),
  );
  await page.evaluate(
    (src) => document.body.append(Object.assign(document.createElement('iframe'), { src })),
    address,
  );
  const preview = page.frameLocator('iframe');
  await eventually(async () => expect(await preview.locator('p').textContent()).toBe('undefined'));
  await page.evaluate(() => document.querySelector('iframe')!.remove());
});

test('a picture of any kind goes to the clipboard in the form that every program takes', async () => {
  const pasted = await page.evaluate(async () => {
    const { id } = await api.guides.create();
    const canvas = Object.assign(document.createElement('canvas'), { width: 300, height: 200 });
    const jpeg = await new Promise<Blob>((done) => canvas.toBlob((blob) => done(blob!), 'image/jpeg'));
    const [step] = await api.steps.addImages(id, [new Uint8Array(await jpeg.arrayBuffer())], null);
    await api.steps.copyImage(step!.id);
    return api.steps.addFromClipboard(id, null);
  });
  expect(pasted?.imagePath).toMatch(/\.png$/);
});

test('a later start hands over its guide files and brings the window to the front', async () => {
  for (const name of ['a.dovra', 'B.DOVRA', 'notes.txt']) writeFileSync(join(desktop.folder, name), '');
  const taken = page.evaluate(
    () =>
      new Promise((done) => {
        const { takeOpenFiles } = api.app;
        api.app.takeOpenFiles = async () => {
          const files = await takeOpenFiles();
          done(files);
          return files;
        };
      }),
  );
  await desktop.toWindow('Dovra', 'windowminimize');
  await expect.poll(() => desktop.windows()).not.toContain('Dovra');
  const args = ['a.dovra', 'notes.txt', 'B.DOVRA', 'gone.dovra'];
  expect(await app.startAgain({ args })).toBe(0);
  expect(await taken).toEqual([join(desktop.folder, 'a.dovra'), join(desktop.folder, 'B.DOVRA')]);
  await expect.poll(() => desktop.focusedWindow()).toBe('Dovra');
});

test('a problem report with the facts of the computer is saved where the person says', async () => {
  const diagnostics = await page.evaluate(() => api.app.diagnostics());
  expect(diagnostics).toMatchObject({
    build: 'development',
    platform: process.platform,
    engineVersion: expect.stringMatching(/^\d+\./),
    displays: [{ width: 1600, height: 1000, scaleFactor: 1 }],
  });
  const saved = page.evaluate((diagnostics) => {
    const texts = { title: 'Export', description: 'It stops', steps: '', expected: '', contact: '' };
    const facts = { category: 'Export', frequency: 'Always', createdAt: new Date().toISOString() };
    return api.app.saveReport({ ...texts, ...facts, diagnostics, errors: [] }, []);
  }, diagnostics);
  await desktop.waitForFocus('Save error report');
  await desktop.screenshot('save-error-report');
  await desktop.confirmFileDialog('Save error report');
  const path = (await saved)!;
  expect(path).toMatch(/\/Documents\/Dovra-error-report-[\d-]{10}\.zip$/);
  expect(Object.keys(unzipSync(readFileSync(path)))).toEqual(['report.json', 'README.txt']);
});

test('new windows leave no growing heap of files behind', async () => {
  const engine = join(app.userData, 'engine');
  // The browser does this itself after a while.
  for (const name of ['BrowserMetrics', 'DeferredBrowserMetrics'])
    rmSync(join(engine, name), { force: true });
  const id = await makeGuide(page, 'Setup', { title: 'Open it' });
  // The first takes a page that was ready; only the second has to wait for one.
  for (let window = 0; window < 3; window++) {
    await page.evaluate((id) => api.guideMe.start(id, null, 'guide'), id);
    await app.openedOverlay('guideme');
    await page.evaluate(() => api.guideMe.stop());
    await expect.poll(() => app.overlay('guideme')).toBeUndefined();
  }
  const files = readdirSync(engine, { recursive: true }).filter((name) =>
    /metrics-.*\.pma$/i.test(`${name}`),
  );
  // It may also do so just as a window opens. The next one removes what that leaves.
  expect(files.length).toBeLessThan(2);
});

test('an application whose windows keep dying says so before it ends', async () => {
  const message = 'Dovra has to quit';
  await vi.waitFor(
    () => {
      const boxes = desktop.messageBoxes();
      const [, pid] = readlinkSync(join(app.userData, 'engine/SingletonLock')).match(/-(\d+)$/)!;
      if (boxes.length === 0) process.kill(Number(pid), 'SIGKILL');
      expect(boxes).toMatchObject([{ text: expect.stringContaining(message) }]);
    },
    { timeout: 45_000, interval: 500 },
  );
  await desktop.screenshot('windows-lost');
  await desktop.answer(message, 'Quit');
  expect(await app.ended).toBe(1);
  await expect.poll(() => app.processes()).toEqual([]);
});

test('a browser that cannot start has its reason passed on', async () => {
  const browser = join(desktop.folder, 'browser');
  const log = '[1:1:0101/1.1:FATAL:zygote_host_impl_linux.cc:128] No usable sandbox!\n#0 0x55d0';
  writeFileSync(browser, `#!/bin/sh\necho '${log}' >&2\nexit 1`, { mode: 0o755 });
  const failing = App.start(desktop, { env: { VANTORELLE_BROWSER: browser } });
  await desktop.answer('did not start: No usable sandbox!', 'Quit');
  expect(await failing.ended).toBe(1);
});

test('no browser outlives a killed core', async () => {
  const userData = join(desktop.folder, 'killed');
  const browsers = (run: App) =>
    run.processes().filter((pid) => {
      const command = readFileSync(`/proc/${pid}/cmdline`, 'utf8');
      return command.includes('--user-data-dir=') && !command.includes('--type=');
    });
  const env = { VANTORELLE_DEVTOOLS_PORT: '' };

  // The start that brings the browser a window for later takes so long that the core can be killed meanwhile.
  const slow = join(desktop.folder, 'slow-browser');
  const script = `#!/bin/sh\ncase "$*" in *--remote-debugging*) ;; *) sleep 1 ;; esac\nexec '${findBrowser()}' "$@"`;
  writeFileSync(slow, script, { mode: 0o755 });
  const first = App.start(desktop, { userData, env: { ...env, VANTORELLE_BROWSER: slow } });
  await expect.poll(() => browsers(first)).toHaveLength(2);
  first.killCore();
  await expect.poll(() => first.processes()).toEqual([]);

  const second = App.start(desktop, { userData, env });
  await expect.poll(() => desktop.windows()).toContain('Dovra');
  const [hanging] = browsers(second);
  process.kill(hanging!, 'SIGSTOP');
  second.killCore();
  const third = App.start(desktop, { userData });
  await third.page();
  expect(third.processes()).not.toContain(hanging);
  await third.quit();
});

test('a start without a display names the virtual one only if it opens there', async () => {
  const env = {
    ...process.env,
    DISPLAY: undefined,
    VANTORELLE_USER_DATA: join(desktop.folder, 'no-display'),
  };
  const start = () => {
    const launcher = spawn(process.execPath, ['scripts/start.mjs'], {
      env,
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    whenFileEnds(() => launcher.kill());
    return launcher;
  };
  const first = start();
  let said = '';
  first.stdout.on('data', (text) => {
    said += text;
  });
  await expect.poll(() => said).toMatch(/virtual one, :\d+\n$/);
  expect(await text(start().stdout)).toBe('');
  first.kill();
  await once(first, 'exit');
});

test('nothing runs unseen on a desktop without a panel', async () => {
  const userData = join(desktop.folder, 'unseen');
  const hidden = App.start(desktop, { userData, args: ['--hidden'] });
  const page = await hidden.page();
  await expect.poll(() => desktop.windows()).toContain('Dovra');
  await page.evaluate(() => api.settings.update({ general: { closeToTray: true } }));
  await desktop.toWindow('Dovra', 'windowactivate', '--sync');
  await desktop.press('alt+F4');
  expect(await hidden.ended).toBe(0);
});
