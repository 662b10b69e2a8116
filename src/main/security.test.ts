import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { PermissionRequest, Session, WebContents } from '@platform';
import { expect, test, vi } from 'vitest';
import { testFolder } from './db/testLibrary';
import { guardSession, guardWebContents, isAppUrl, isSafeToOpen, openLink } from './security';

const installed = { rendererDir: '/opt/Dovra App/renderer', devServer: null };
const page = 'file:///opt/Dovra%20App/renderer/index.html';

test.each([
  [`${page}#/settings?tab=data`, true],
  ['file:///opt/dovra%20app/Renderer/index.html', true],
  ['file:///opt/Dovra%20App/renderer-old/index.html', false],
  ['file:///opt/Dovra%20App/renderer/../main/index.js', false],
  ['file:///tmp/print.html', false],
  ['vl-preview://preview/1', false],
  ['http://localhost:5173/', false],
  ['file:///opt/%zz', false],
  ['no address', false],
  [undefined, false],
])('%s is an app page: %s', (address, expected) => {
  expect(isAppUrl(address, installed)).toBe(expected);
});

test('only a development copy knows a page server, and only that very one', () => {
  const development = { ...installed, devServer: 'http://localhost:5173/' };
  expect(isAppUrl('http://localhost:5173/#/search', development)).toBe(true);
  expect(isAppUrl('http://localhost:5174/', development)).toBe(false);
});

/** A page host that lets the test do what a page would. */
function guardedPage() {
  const openExternal = vi.fn();
  let openWindow = (_url: string) => {};
  const listeners: Record<string, (event: object) => void> = {};
  const host = {
    setWindowOpenHandler: (handler: typeof openWindow) => {
      openWindow = handler;
    },
    on: (event: string, listener: (event: object) => void) => {
      listeners[event] = listener;
    },
  };
  guardWebContents(host as unknown as WebContents, { origin: installed, openExternal });
  const happen = (name: string, url = '') => {
    const event = { url, preventDefault: vi.fn() };
    listeners[name]!(event);
    return event.preventDefault.mock.calls.length > 0 ? 'refused' : 'allowed';
  };
  return { openExternal, openWindow: (url: string) => openWindow(url), happen };
}

test('a page stays where it is, and its outside links open in the system', () => {
  const { openExternal, openWindow, happen } = guardedPage();
  expect(happen('will-navigate', `${page}#/`)).toBe('allowed');
  expect(happen('will-navigate', 'ftp://example.com/')).toBe('refused');
  expect(happen('will-redirect', 'file:///etc/passwd')).toBe('refused');
  openWindow('javascript:alert(1)');
  expect(openExternal).not.toHaveBeenCalled();

  expect(happen('will-navigate', 'mailto:sam@example.com')).toBe('refused');
  openWindow('https://example.com/help');
  expect(openExternal.mock.calls).toEqual([['mailto:sam@example.com'], ['https://example.com/help']]);
});

test('app pages get the microphone, previews and other permissions are refused', () => {
  let allowed = (_request: PermissionRequest) => false;
  const session = {
    setPermissionRequestHandler: (handler: typeof allowed) => {
      allowed = handler;
    },
    setPermissionCheckHandler() {},
  };
  guardSession(session as Partial<Session> as Session, installed);
  const contents = { getURL: () => page } as WebContents;
  expect(allowed({ permission: 'media', contents })).toBe(true);
  expect(allowed({ permission: 'media', requestingUrl: 'vl-preview://preview/1', contents })).toBe(false);
  expect(allowed({ permission: 'geolocation', contents })).toBe(false);
  expect(allowed({ permission: 'media', contents: null })).toBe(false);
});

test('links to anything but the web and mail are never handed to the system', async () => {
  const open = vi.fn(async () => {});
  await expect(openLink('file:///bin/sh', open)).rejects.toThrow('Only web and email links can be opened.');
  expect(open).not.toHaveBeenCalled();
});

test('only documents and folders of this computer are opened', () => {
  const folder = testFolder();
  const file = (name: string) => {
    writeFileSync(join(folder, name), '');
    return join(folder, name);
  };
  mkdirSync(join(folder, 'Guide'));
  const made = [join(folder, 'Guide'), file('Library.DOVRA-BACKUP'), file('Pictures.zip')];
  expect(made.filter(isSafeToOpen)).toEqual(made);
  const refused = [
    file('setup.exe'),
    file('run.bat'),
    file('page.lnk'),
    file('noending'),
    join(folder, 'gone.pdf'),
    '\\\\server\\share\\a.pdf',
    '//server/a.pdf',
    'a.pdf',
    '',
    `${folder}\0.pdf`,
    null,
  ];
  expect(refused.filter(isSafeToOpen)).toEqual([]);
});
