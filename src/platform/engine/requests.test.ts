import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test, vi } from 'vitest';
import type { Desktop } from '../../../test/e2e/desktop';
import { EnginePage, startPageEngine } from '../../../test/support/enginePage';
import { eventually } from '../../../test/support/eventually';
import { protocol } from '../protocol';

const PIXEL =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==';

let desktop: Desktop;
let page: EnginePage;

beforeAll(async () => {
  protocol.registerSchemesAsPrivileged([{ scheme: 'test-img', supportFetch: true, corsEnabled: true }]);
  desktop = await startPageEngine();
  page = await EnginePage.open(desktop);
});

test('pages read the files beside them and nothing else', async () => {
  writeFileSync(join(desktop.folder, 'pages', 'own.txt'), 'own');
  writeFileSync(join(desktop.folder, 'secret.txt'), 'secret');
  mkdirSync(join(desktop.folder, 'pages-of-others'));
  writeFileSync(join(desktop.folder, 'pages-of-others', 'a.txt'), 'secret');
  symlinkSync(join(desktop.folder, 'secret.txt'), join(desktop.folder, 'pages', 'link.txt'));
  const read = (address: string) =>
    page.run(
      (url) =>
        fetch(url).then(
          (response) => response.text(),
          () => null,
        ),
      address,
    );
  expect(await read('own.txt')).toBe('own');
  const refused = [
    '../secret.txt',
    '..%2fsecret.txt',
    '../pages-of-others/a.txt',
    'link.txt',
    'file:///etc/passwd',
  ];
  for (const address of [...refused, 'http://127.0.0.1:9/', 'https://example.com/'])
    expect(await read(address), address).toBeNull();
});

test('private addresses serve pictures that a canvas may read', async () => {
  const asked: string[] = [];
  protocol.handle('test-img', (request) => {
    asked.push(request.url);
    const headers = { 'Content-Type': 'image/png', 'Access-Control-Allow-Origin': '*' };
    return new Response(Buffer.from(PIXEL, 'base64'), { headers });
  });
  const [source, alpha, size] = await page.run(async () => {
    const image = new Image();
    image.crossOrigin = 'anonymous';
    image.src = 'test-img://guide-1/a%20b.png?v=2';
    await image.decode();
    const canvas = document.createElement('canvas').getContext('2d')!;
    canvas.drawImage(image, 0, 0);
    const fetched = await fetch('test-img://guide-1/c.png');
    return [image.src, canvas.getImageData(0, 0, 1, 1).data[3], (await fetched.blob()).size];
  });
  expect(asked).toEqual(['test-img://guide-1/a%20b.png?v=2', 'test-img://guide-1/c.png']);
  expect([source, alpha, size]).toEqual([asked[0], 127, Buffer.from(PIXEL, 'base64').length]);
});

test('leaving the page and opening windows is for the core to decide', async () => {
  const { webContents } = page.window;
  const opened = vi.fn();
  const left = vi.fn((event) => event.preventDefault());
  webContents.setWindowOpenHandler(opened);
  webContents.on('will-navigate', left);
  await page.run(() => {
    document.body.insertAdjacentHTML(
      'beforeend',
      '<a href="https://example.com/new" target="_blank">1</a><a href="mailto:a@example.com">2</a>',
    );
    for (const link of document.querySelectorAll('a')) link.click();
    window.open('https://example.com/script');
    location.href = 'https://example.com/away';
  });
  await eventually(() => expect(left).toHaveBeenCalledTimes(2));
  expect(opened.mock.calls).toEqual([['https://example.com/new'], ['https://example.com/script']]);
  expect(left.mock.calls.map(([event]) => event.url)).toEqual([
    'mailto:a@example.com',
    'https://example.com/away',
  ]);
  expect(await page.run(() => document.title)).toBe('Test page');
});
