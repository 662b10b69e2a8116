// What a script that got into a page must not reach.
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { beforeAll, expect, test } from 'vitest';
import { type Desktop, whenFileEnds } from '../../../test/e2e/desktop';
import { EnginePage, startPageEngine } from '../../../test/support/enginePage';
import { protocol } from '../protocol';
import { session } from '../session';
import { BrowserWindow } from '../window/browserWindow';

let desktop: Desktop;
let page: EnginePage;
const ports = { tcp: 0, udp: 0 };
const arrived: string[] = [];

function write(path: string, text: string): string {
  writeFileSync(join(desktop.folder, path), text);
  return pathToFileURL(join(desktop.folder, path)).href;
}

beforeAll(async () => {
  protocol.registerSchemesAsPrivileged([{ scheme: 'test-frame' }]);
  desktop = await startPageEngine();
  const allowed = ({ requestingUrl }: { requestingUrl?: string }) => !!requestingUrl?.includes('/pages/');
  session.setPermissionRequestHandler(allowed);
  session.setPermissionCheckHandler(allowed);
  page = await EnginePage.open(desktop);

  const udp = createSocket('udp4', () => arrived.push('udp')).bind(0);
  const tcp = createServer((socket) => {
    arrived.push('tcp');
    socket.destroy();
  }).listen(0, '127.0.0.1');
  await Promise.all([once(udp, 'listening'), once(tcp, 'listening')]);
  Object.assign(ports, { udp: udp.address().port, tcp: (tcp.address() as AddressInfo).port });
  whenFileEnds(() => [udp.close(), tcp.close()]);
});

/** The first message of a worker, or "refused". */
const askWorker = (script: string, message = '') =>
  page.run(
    (script, message) =>
      new Promise((resolve) => {
        const worker = new Worker(script);
        worker.onmessage = ({ data }) => resolve(data);
        worker.onerror = () => resolve('refused');
        worker.postMessage(message);
      }).catch(() => 'refused'),
    script,
    message,
  );

test('workers come only from the page’s folder, and reach no more than the page', async () => {
  const reader = `onmessage = ({ data }) => {
    if (data.startsWith('ws:')) new WebSocket(data).onerror = () => postMessage(null);
    else fetch(data).then((answer) => answer.text()).then(postMessage, () => postMessage(null));
  }`;
  write('pages/reader.js', reader);
  write('pages/own.txt', 'own');
  const secret = write('secret.txt', 'secret');
  for (const script of [write('planted.js', reader), '../planted.js'])
    expect(await askWorker(script, secret), script).toBe('refused');

  expect(await askWorker('reader.js', 'own.txt')).toBe('own');
  const servers = ['http://127.0.0.1', 'http://localhost', 'ws://localhost'].map(
    (at) => `${at}:${ports.tcp}/`,
  );
  for (const address of [secret, '../secret.txt', ...servers])
    expect(await askWorker('reader.js', address), address).toBeNull();
  expect(arrived).toEqual([]);
  await expect(
    page.run(() => navigator.serviceWorker.register('reader.js').then(() => {})),
  ).rejects.toThrow();
});

test('a worker may run WebAssembly in an inner worker from a blob, as codecs do', async () => {
  const inner =
    'WebAssembly.compile(new Uint8Array([0, 97, 115, 109, 1, 0, 0, 0])).then(() => "compiled", String).then(postMessage)';
  write(
    'pages/codec.js',
    'onmessage = ({ data }) => { new Worker(URL.createObjectURL(new Blob([data]))).onmessage = (inner) => postMessage(inner.data) }',
  );
  expect(await askWorker('codec.js', inner)).toBe('compiled');
});

test('WebRTC reaches no port, from a page or from a frame', async () => {
  const call = `new Promise(async (resolve) => {
    const urls = ['stun:127.0.0.1:${ports.udp}', 'turn:127.0.0.1:${ports.udp}',
      'turn:127.0.0.1:${ports.tcp}?transport=tcp', 'turn:localhost:${ports.tcp}?transport=tcp'];
    const peer = new RTCPeerConnection({ iceServers: [{ urls, username: 'secret', credential: 'x' }] });
    peer.onicegatheringstatechange = () => peer.iceGatheringState === 'complete' && resolve();
    // Gathering goes on for long where a server is reached and stays silent.
    setTimeout(resolve, 3000);
    peer.createDataChannel('');
    await peer.setLocalDescription();
  })`;
  const html = `<script>${call}.then(() => parent.postMessage('', '*'))</script>`;
  protocol.handle('test-frame', () => new Response(html, { headers: { 'Content-Type': 'text/html' } }));
  await page.run(async (html) => {
    for (const source of [{ srcdoc: html }, { src: 'test-frame://preview/1' }]) {
      document.body.append(Object.assign(document.createElement('iframe'), source));
      await new Promise((resolve) => addEventListener('message', resolve, { once: true }));
    }
  }, html);
  expect(arrived).toEqual([]);
});

test('no way round the core’s grant leads to the screen', async () => {
  const outcomes = await page.run(async () => {
    const fresh = document.body.appendChild(document.createElement('iframe')).contentWindow as typeof window;
    const ways = [
      () => MediaDevices.prototype.getDisplayMedia.call(navigator.mediaDevices),
      () => fresh.MediaDevices.prototype.getDisplayMedia.call(navigator.mediaDevices),
      () => document.open('', '', '')!.navigator.mediaDevices.getDisplayMedia(),
      () =>
        navigator.mediaDevices.getUserMedia({
          video: { mandatory: { chromeMediaSource: 'screen' } } as object,
        }),
    ];
    const outcomes = [];
    for (const way of ways)
      outcomes.push(
        await (async () => way())().then(
          () => 'taken',
          () => 'refused',
        ),
      );
    return [...outcomes, 'documentPictureInPicture' in window];
  });
  expect(outcomes).toEqual(['refused', 'refused', 'refused', 'refused', false]);
});

test('a page has the microphone but not the camera, also after others were printed or closed', async () => {
  const other = await EnginePage.open(desktop);
  other.window.destroy();
  mkdirSync(join(desktop.folder, 'print'));
  const window = new BrowserWindow({ show: false, page: { javascript: false } });
  await window.loadURL(write('print/index.html', '<p>Text</p>'));
  await window.webContents.printToPDF({ width: 5, height: 5 });
  window.destroy();
  const granted = await page.run(() =>
    Promise.all(
      ['microphone', 'clipboard-read', 'camera'].map(
        async (name) =>
          (await navigator.permissions.query({ name } as PermissionDescriptor)).state === 'granted',
      ),
    ),
  );
  expect(granted).toEqual([true, true, false]);
});

test('a page that rewrites its address is not loaded from there later', async () => {
  await page.run(() => history.replaceState(null, '', '../secret.txt#/moved'));
  await expect.poll(() => page.window.webContents.getURL()).toMatch(/\/pages\/index\.html#\/moved$/);
});
